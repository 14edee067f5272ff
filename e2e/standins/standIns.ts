/*
 * Starts one server, builds the services on it and returns them together with the settings that
 * lead the application there. The order of construction follows the dependencies: the server and
 * the users come first, then the sync service, and the functions service after sync and Google
 * Drive, since it takes both. Services that need accounts share one `Users` object, so a user
 * added there is known to them all. The route functions just register their answers and leave
 * nothing to return.
 */
import { ConversationService } from './companion/conversationService'
import { MascotService } from './companion/mascotService'
import { routeCompanionWeather, WEATHER_PROVIDER } from './companion/weather'
import { ChatService } from './chatService'
import { COACH_PREFIX, CoachContentHost } from './coach/contentHost'
import { RoomService } from './companion/roomService'
import { IdentityService } from './firebase/identity'
import { StorageService } from './firebase/storage'
import { StandInServer } from './frame/server'
import { FUNCTIONS_PREFIX, FunctionsService } from './functionsService'
import { GOOGLE_PREFIX, GoogleDrive } from './journals/googleDrive'
import { SelfHostedServer } from './journals/selfHostedServer'
import { SYNC_PREFIX, SyncService } from './journals/syncService'
import { CAPTCHA_SCRIPT_PATH, routeCloudSettings } from './management/cloudSettings'
import { Jobs } from './management/jobs'
import { routeTrusteePlans } from './management/trusteePlans'
import { WebLinks } from './management/webLinks'
import { routeUserRecords } from './userRecords'
import { Users } from './users'

/** Every remote service, empty, on one free loopback port. The caller closes `server`. */
export async function startStandIns() {
  // Awaited first because everything below takes the running server. Its origin is copied into the
  // settings as text, so they hold for this server alone, and another call gives an independent
  // set.
  const server = await StandInServer.start()
  const users = new Users()
  const sync = new SyncService(server, users)
  const selfHosted = new SelfHostedServer(server)
  const google = new GoogleDrive(server)
  const functions = new FunctionsService(server, users, sync, google)
  const identity = new IdentityService(server, users)
  // Built before the conversations and the room, which both take it.
  const storage = new StorageService(server, users, sync)
  const conversations = new ConversationService(server, users, sync, storage)
  const room = new RoomService(server, functions, storage)
  // The callback passes a user's books on to that user's room, which is why the room service is
  // built before this one.
  const mascots = new MascotService(server, functions, (user, books) => {
    room.of(user).books = books
  })
  routeCompanionWeather(server, users)
  // Jobs and web links are kept in variables because tests reach their state through the returned
  // object, for instance to finish a job or add a link.
  const jobs = new Jobs(server, sync)
  const webLinks = new WebLinks(sync)
  routeTrusteePlans(sync)
  routeCloudSettings(server, functions)
  routeUserRecords(functions, users)

  /** The settings that point the application at them. */
  const env = {
    RIDEVA_WEBSITE_URL: server.origin,
    RIDEVA_COACH_URL: server.origin + COACH_PREFIX,
    RIDEVA_FIREBASE_API_KEY: 'stand-in',
    RIDEVA_FIREBASE_PROJECT_ID: 'stand-in',
    RIDEVA_FIREBASE_STORAGE_BUCKET: 'media',
    RIDEVA_FIREBASE_UPLOADS_BUCKET: 'uploads',
    RIDEVA_FIREBASE_AUTH_EMULATOR_URL: server.origin,
    RIDEVA_FIREBASE_STORAGE_EMULATOR_URL: server.origin,
    RIDEVA_FIREBASE_DATABASE_URL: `${server.origin}/?ns=stand-in`,
    RIDEVA_FIREBASE_DATABASE_EMULATOR_URL: server.origin,
    RIDEVA_WEATHER_PROVIDER_URL: WEATHER_PROVIDER,
    RIDEVA_FUNCTIONS_URL: server.origin + FUNCTIONS_PREFIX,
    RIDEVA_SYNC_HOST_URL: server.origin,
    RIDEVA_SYNC_URL: server.origin + SYNC_PREFIX,
    RIDEVA_RECAPTCHA_SCRIPT_URL: server.origin + CAPTCHA_SCRIPT_PATH,
    RIDEVA_GOOGLE_APIS_URL: server.origin + GOOGLE_PREFIX,
  }

  // The coach host and the chat are created here because no other service takes them. `faults` is
  // the server's own property under a shorter path.
  return {
    server,
    faults: server.faults,
    coach: new CoachContentHost(server),
    chat: new ChatService(server, users, sync),
    env,
    users,
    sync,
    selfHosted,
    google,
    functions,
    conversations,
    mascots,
    identity,
    storage,
    jobs,
    webLinks,
    room,
  }
}

/**
 * Derived from the return value, so a service added there appears in the type without further
 * work.
 */
export type StandIns = Awaited<ReturnType<typeof startStandIns>>
