import { buildSettings } from './scripts/settings.js'

const updateUrl = buildSettings().RIDEVA_UPDATE_URL

/** @type {import('electron-builder').Configuration} */
export default {
  appId: 'app.rideva.desktop',
  icon: 'window/public/icon.png',
  directories: { buildResources: 'buildResources', output: 'release' },
  files: ['.output/host/**', '.output/public/**', '.output/settings.json'],
  // The native packages bring binaries that fit every runtime.
  npmRebuild: false,
  // Programs, with what they load, and native libraries cannot be run from inside the archive.
  asarUnpack: [
    '.output/host/{copyProcess,helperCalls-*,pictureProcess}.js',
    'node_modules/{@emnapi,@ffmpeg-installer,@img,@napi-rs,heic-decode,libheif-js,tslib}/**',
    // The journal's copy.
    'node_modules/{lmdb,@lmdb,msgpackr,msgpackr-extract,@msgpackr-extract,ordered-binary}/**',
    'node_modules/{@harperfast,node-gyp-build-optional-packages,detect-libc,weak-lru-cache}/**',
  ],
  protocols: [{ name: 'Rideva sign-in', schemes: ['rideva-login'] }],
  publish: updateUrl ? { provider: 'generic', url: updateUrl } : null,
  win: {
    // The shortcuts carry it, and Windows groups the windows under them only if the process does too.
    appId: 'Rideva Desktop',
    target: ['nsis'],
    extraResources: [{ from: 'buildResources/jumpIcons', to: 'jumpIcons' }],
  },
  mac: {
    target: ['dmg', 'zip'],
    category: 'public.app-category.lifestyle',
    entitlements: 'buildResources/entitlements.mac.plist',
    entitlementsInherit: 'buildResources/entitlements.mac.plist',
    extendInfo: {
      NSCameraUsageDescription: 'Rideva uses the camera to add photos and videos to your entries.',
      NSMicrophoneUsageDescription: 'Rideva uses the microphone to add recordings to your entries.',
      NSLocationUsageDescription: 'Rideva uses your location to note where an entry was written.',
    },
  },
  linux: { target: ['AppImage'], category: 'Office' },
}
