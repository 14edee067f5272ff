import { execFileSync, spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { appendFile, mkdir, rm, statfs, symlink } from 'node:fs/promises'
import { join } from 'node:path'
import type { App } from '../harness'

const MEGABYTE = 1024 * 1024
const CHUNK = 8 * MEGABYTE

const PRIVATE_MOUNTS = ['--user', '--map-root-user', '--mount']
const mount = (megabytes: number) => `mount -t tmpfs -o size=${megabytes}m tmpfs`

/** Linux lets any user mount in a namespace of their own, unless that has been turned off. */
export function canMountSmallDisk(): boolean {
  return spawnSync('unshare', [...PRIVATE_MOUNTS, 'sh', '-c', `${mount(1)} /tmp`]).status === 0
}

/**
 * Starts the application again with its data on a small disk. Only the application and a holder
 * see the mount, and the holder ends with this process: not even a killed test leaves it behind.
 */
export async function moveToSmallDisk(app: App, megabytes = 128) {
  await app.quit()
  const disk = join(app.files, 'disk')
  await mkdir(disk)
  const script = `${mount(megabytes)} "$1" && cp -a "$2" "$1/data" && echo mounted && exec cat`
  const holder = spawn('unshare', [...PRIVATE_MOUNTS, 'sh', '-c', script, '-', disk, app.userData])
  await once(holder.stdout, 'readable')
  if (!holder.stdout.read()) throw new Error('The small disk could not be mounted')

  const fromOutside = `/proc/${holder.pid}/root${disk}`
  await rm(app.userData, { recursive: true })
  await symlink(join(fromOutside, 'data'), app.userData)
  app.installation.launcher = [
    ...['nsenter', `--target=${holder.pid}`, '--user', '--mount', '--preserve-credentials'],
    ...['env', `RIDEVA_USER_DATA=${join(disk, 'data')}`],
  ]
  await app.start()

  const ballast = join(fromOutside, 'ballast')
  return {
    /** Leaves this much free; nothing, unless told. */
    async fill(megabytesFree = 0) {
      const { bavail, bsize } = await statfs(fromOutside)
      let room = megabytesFree ? bavail * bsize - megabytesFree * MEGABYTE : Infinity
      try {
        for (; room > 0; room -= CHUNK) {
          await appendFile(ballast, Buffer.alloc(Math.min(room, CHUNK)))
        }
      } catch (error) {
        if ((error as NodeJS.ErrnoException).code !== 'ENOSPC') throw error
      }
    },
    makeRoom: () => rm(ballast),
    release: () => void holder.stdin.end(),
  }
}

/** Root may write anywhere, so its host gives that right up at the next start. */
export function obeyPermissions({ installation }: App): void {
  if (process.getuid?.() !== 0) return
  installation.launcher = ['setpriv', '--bounding-set=-dac_override', '--inh-caps=-dac_override']
}

export function setWritable({ userData }: App, writable: boolean, folder = ''): void {
  const command = `chmod -R ${writable ? 'u+w' : 'a-w'} "$1"`
  // A running browser may remove a file under way, which is no failure.
  execFileSync('sh', ['-c', `${command} || true`, '-', join(userData, folder)])
}
