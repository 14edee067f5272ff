import { clamp } from '@vueuse/core'

export const DEFAULT_MASCOT_HEIGHT = 420
const REFERENCE_STAGE_WIDTH = 460
const SCENE_HEIGHT_FACTOR = 1.37
const WORLD_LIFT = 24

/** The measured stage and room, in CSS pixels. Every field is 0 until it is measured. */
export const UNMEASURED = {
  availableHeight: 0,
  stageTop: 0,
  stageHeight: 0,
  totemStageHeight: 0,
  totemCanvasWidth: 0,
  totemCanvasHeight: 0,
  totemCanvasTop: 0,
  totemScrollStartInset: 0,
  totemScrollEndInset: 0,
  totemStageTop: 0,
  /** The width of one section of the room. */
  totemSceneSize: 0,
  totemSceneHeight: 0,
  totemWorldTop: 0,
  totemFloorY: 0,
  totemFloorViewportY: 0,
  /** Where the mascot stands inside the canvas. */
  totemAnchorX: 0,
  mascotHeight: 0,
  previewStageWidth: 0,
  previewStageHeight: 0,
}

export type StageLayout = typeof UNMEASURED

export interface Measurements {
  /** The viewport's bottom, less the container's bottom padding. */
  bottom: number
  /** Above `bottom`, the height that the mascot leaves to the controls. */
  reservedHeight: number
  viewportWidth: number
  containerTop: number
  gridTop: number
  stage: { top: number; left: number; width: number; height: number }
  /** The world top that the stage's margin already holds. */
  appliedWorldTop: number
  mascotHeight: number
  canvas?: { left: number; width: number }
  preview?: { width: number; height: number }
}

export const sceneHeightOf = (mascotHeight: number, stageFloor: number) =>
  (mascotHeight * SCENE_HEIGHT_FACTOR) / Math.max(0.01, 1 - stageFloor)

export function computeStageLayout(measured: Measurements, stageFloor: number): StageLayout {
  const { bottom, viewportWidth, containerTop, stage, mascotHeight, preview } = measured
  const freeBottom = bottom - measured.reservedHeight
  const canvas = measured.canvas?.width ? measured.canvas : { left: 0, width: viewportWidth }
  const sceneHeight = sceneHeightOf(mascotHeight, stageFloor)
  const canvasHeight = Math.max(0, bottom - containerTop)
  const worldTop = Math.max(0, (freeBottom - containerTop - sceneHeight) / 2 - WORLD_LIFT)
  const floorY = worldTop + mascotHeight * SCENE_HEIGHT_FACTOR
  // Without the applied world top, repeated measurements settle instead of adding up.
  const stageOffset = Math.max(0, stage.top - containerTop - measured.appliedWorldTop)
  const stageLeft = stage.left - canvas.left
  return {
    availableHeight: Math.round(Math.max(0, freeBottom - measured.gridTop) * 10) / 10,
    stageTop: stage.top,
    stageHeight: stage.height,
    totemStageHeight: stage.height,
    totemCanvasWidth: canvas.width,
    totemCanvasHeight: canvasHeight,
    totemCanvasTop: containerTop,
    totemScrollStartInset: clamp(stageLeft, 0, viewportWidth),
    totemScrollEndInset: clamp(canvas.width - stageLeft - stage.width, 0, viewportWidth),
    totemStageTop: stageOffset + worldTop,
    totemSceneSize:
      (mascotHeight * REFERENCE_STAGE_WIDTH) / DEFAULT_MASCOT_HEIGHT ||
      Math.min(stage.width, stage.height),
    totemSceneHeight: sceneHeight,
    totemWorldTop: worldTop,
    totemFloorY: floorY,
    totemFloorViewportY: Math.max(0, containerTop + floorY),
    totemAnchorX: stageLeft + stage.width / 2,
    mascotHeight,
    previewStageWidth: preview?.width ?? 0,
    previewStageHeight: preview?.height ?? 0,
  }
}

const px = (value: number) => `${value}px`
const percent = (fraction: number) => `${fraction * 100}%`
/** A variable that is left out lets the style sheet's fallback hold. */
const measuredPx = (value: number) => (value > 0 ? px(value) : undefined)

export function stageLayoutStyle(layout: StageLayout, sectionCount: number) {
  return {
    '--zuzo-available-height': measuredPx(layout.availableHeight),
    '--zuzo-floor-y': measuredPx(layout.totemFloorViewportY),
    '--totem-canvas-width': measuredPx(layout.totemCanvasWidth),
    '--totem-canvas-height': measuredPx(layout.totemCanvasHeight),
    '--totem-canvas-top': px(layout.totemCanvasTop),
    '--totem-scroll-start-inset': px(layout.totemScrollStartInset),
    '--totem-scroll-end-inset': px(layout.totemScrollEndInset),
    '--totem-stage-top': px(layout.totemStageTop),
    '--totem-stage-height': measuredPx(layout.totemStageHeight),
    '--totem-world-top': px(layout.totemWorldTop),
    '--totem-world-width': measuredPx(layout.totemSceneSize * sectionCount),
    '--totem-scene-height': measuredPx(layout.totemSceneHeight),
    '--totem-mascot-height': px(layout.mascotHeight || DEFAULT_MASCOT_HEIGHT),
    '--totem-live-mascot-height': measuredPx(layout.mascotHeight),
    '--totem-floor-y': layout.mascotHeight > 0 ? px(layout.totemFloorY) : undefined,
  }
}

/** Each is a fraction: of the room's height below the floor, and of the artwork that is empty. */
export interface Floors {
  stageFloor: number
  mascotFloor?: number
  bottomInset: number
}

export function stageStyle(layout: StageLayout, floors: Floors) {
  const { stageFloor, mascotFloor = stageFloor, bottomInset } = floors
  const { mascotHeight, totemStageHeight, totemSceneHeight } = layout
  const height =
    totemSceneHeight || sceneHeightOf(mascotHeight || DEFAULT_MASCOT_HEIGHT, stageFloor)
  return {
    '--stage-floor': percent(stageFloor),
    '--mascot-floor': percent(mascotFloor),
    '--mascot-floor-offset': px((stageFloor - mascotFloor) * height),
    '--mascot-bottom-inset': percent(bottomInset),
    '--mascot-size-ratio': totemStageHeight ? percent(mascotHeight / totemStageHeight) : '84%',
  }
}
