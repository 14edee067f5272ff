/*
 * Maps the window's paths to pages and tells the shell, through typed meta fields, how to frame
 * them. All pages but the timeline are imported when first visited. Three shared meta objects
 * cover the usual frames, and a page that needs one more field spreads one of them into a new
 * object.
 */
import TimelinePage from '@window/views/timeline/TimelinePage.vue'
import type { RouteMeta, RouteRecordRaw } from 'vue-router'

/**
 * This merges into the router's own RouteMeta, so a misspelt layout or variant fails the type
 * check here and wherever route.meta is read.
 */
declare module 'vue-router' {
  interface RouteMeta {
    /** Without one the page is shown alone. */
    layout?: 'single-pane' | 'double-panes'
    /** False leaves out the single pane's blur behind the app bar. */
    appBarBackdrop?: boolean
    appBarCloudPickerVariant?: 'text' | 'flat' | 'tonal'
    appBarCloudPickerColor?: string
    appBarCloudPickerTranslucent?: boolean
    /** Its message can be gone on with before the page is there. */
    isConversation?: boolean
  }
}

/**
 * Several routes share these objects, so changing a field on one route's meta at run time could
 * change it for the others too.
 */
const singlePane: RouteMeta = { layout: 'single-pane' }
const withViewer: RouteMeta = { layout: 'double-panes' }

/** For pages whose picture runs under the app bar. */
const edgeToEdge: RouteMeta = {
  layout: 'single-pane',
  appBarBackdrop: false,
  appBarCloudPickerVariant: 'flat',
  appBarCloudPickerColor: 'surface',
  appBarCloudPickerTranslucent: true,
}

/**
 * The router ranks paths by how specific they are, not by their place here: '/atlas/AtlasView'
 * wins over '/atlas/:location()' though it is listed later, and the catch-all at the end matches
 * just what nothing else does. Empty parentheses after a param leave its default pattern, one
 * segment without a slash.
 */
export const routeTable: RouteRecordRaw[] = [
  {
    name: 'atlas-location',
    path: '/atlas/:location()',
    meta: withViewer,
    // Without props: true the param is not handed to the page, which can get it from the current
    // route.
    component: () => import('@window/views/atlas/AtlasAreaPage.vue'),
  },
  {
    name: 'atlas-AtlasView',
    path: '/atlas/AtlasView',
    // Having no meta, this page has no layout and is shown alone.
    component: () => import('@window/views/atlas/AtlasView.vue'),
  },
  {
    name: 'atlas',
    path: '/atlas',
    meta: edgeToEdge,
    component: () => import('@window/views/atlas/AtlasPage.vue'),
  },
  {
    name: 'calendar-date',
    path: '/calendar/:date()',
    meta: withViewer,
    component: () => import('@window/views/calendar/CalendarDayPage.vue'),
  },
  {
    name: 'calendar',
    path: '/calendar',
    meta: singlePane,
    component: () => import('@window/views/calendar/CalendarPage.vue'),
  },
  {
    name: 'coach',
    path: '/coach',
    meta: singlePane,
    component: () => import('@window/coach/CoachIndexPage.vue'),
  },
  {
    name: 'coach-programs-programId',
    path: '/coach/programs/:programId()',
    meta: singlePane,
    props: true,
    // The page gets programId as a prop. Going from one program to another keeps the same
    // component instance, so the prop changes without a new mount.
    component: () => import('@window/coach/CoachProgramPage.vue'),
  },
  {
    name: 'coach-programs',
    path: '/coach/programs',
    meta: singlePane,
    component: () => import('@window/coach/CoachProgramsPage.vue'),
  },
  {
    name: 'coach-templates-templateId',
    path: '/coach/templates/:templateId()',
    meta: singlePane,
    props: true,
    // As with programs, templateId arrives as a prop that can change while the page stays mounted.
    component: () => import('@window/coach/CoachTemplatePage.vue'),
  },
  {
    name: 'coach-templates',
    path: '/coach/templates',
    meta: singlePane,
    component: () => import('@window/coach/CoachTemplatesPage.vue'),
  },
  {
    name: 'index',
    path: '/',
    meta: withViewer,
    // Every start ends here; loading it on demand would only add round trips.
    component: TimelinePage,
  },
  {
    name: 'media-categories-category',
    path: '/media/categories/:category()',
    meta: withViewer,
    component: () => import('@window/views/media/MediaCategoryPage.vue'),
  },
  {
    name: 'media-categories',
    path: '/media/categories',
    meta: withViewer,
    component: () => import('@window/views/media/MediaCategoriesPage.vue'),
  },
  {
    name: 'media',
    path: '/media',
    meta: withViewer,
    component: () => import('@window/views/media/MediaPage.vue'),
  },
  {
    name: 'zedazev',
    path: '/zedazev',
    meta: { ...withViewer, isConversation: true },
    // The copy keeps isConversation off the other routes that use withViewer.
    component: () => import('@window/chat/ZedazevChatPage.vue'),
  },
  {
    name: 'zuzo',
    path: '/zuzo',
    meta: { ...edgeToEdge, isConversation: true },
    // The dock menu's and jump list's actions push this path as a literal, so it has to change
    // together with windowActions.
    component: () => import('@window/companion/ZuzoPage.vue'),
  },
  {
    name: 'search-fileResults',
    path: '/search/fileResults',
    meta: withViewer,
    component: () => import('@window/views/search/FileResultsPage.vue'),
  },
  {
    name: 'search',
    path: '/search',
    meta: singlePane,
    component: () => import('@window/views/search/SearchPage.vue'),
  },
  {
    name: 'search-results',
    path: '/search/results',
    meta: withViewer,
    component: () => import('@window/views/search/SearchResultsPage.vue'),
  },
  { path: '/:unknown(.*)', redirect: '/' },
]
