/*
 * Enrols the user in a program, ends an enrolment, and tells a page whether its program is
 * enrolled or busy. The enrolment is kept in the database, and the ids under change in a set that
 * all pages share. Whenever the set's size changes, the watcher reads the database again, so a
 * change must be written before its id leaves the set.
 */
import { promiseTimeout } from '@vueuse/core'
import { AppEvent, bus } from '@window/services/bus'
import { coachDb } from '@window/services/database'
import { bridge } from '@window/services/host/bridge'
import { t } from '@window/services/i18n'
import { finishWhenLocked } from '@window/services/lock'
import { onScopeDispose, ref, shallowReactive, watch } from 'vue'
import { useRouter } from 'vue-router'
import type { CoachProgram } from '../catalogue/records'
import { endDateOf } from './programDays'

const GO_HOME_AFTER_MS = 100

/** The programs that are being downloaded or ended, which goes on while their page is left. */
const changing = shallowReactive(new Set<string>())

/**
 * The earlier enrolment gives way only once the new program is on this computer. Answers whether it did:
 * one that was chosen meanwhile stays.
 */
async function install(programId: string, program: CoachProgram): Promise<boolean> {
  const text = await bridge.invoke('renderer->main:downloadCoachProgram', {
    coachUrl: program.url ?? '',
    coachAuthorImageUrl: program.author?.image,
  })
  // The two empty answers differ: null leaves the earlier enrolment in place without a message,
  // while an empty text throws and is shown as an error.
  if (text === null) return false
  if (text === '') throw new Error('The program could not be downloaded')
  const endDate = endDateOf(new Date(), program.duration ?? 0)
  // One transaction, so that a failed add also undoes the clearing and the earlier enrolment
  // survives.
  await coachDb.transaction('rw', coachDb.programs, async () => {
    await coachDb.programs.clear()
    await coachDb.programs.add({ programId, programData: program, text, endDate })
  })
  return true
}

export function useEnrollment(programId: () => string) {
  const router = useRouter()
  const enrolled = ref(false)
  const busy = ref(false)
  let isHere = true
  onScopeDispose(() => (isHere = false))

  watch(
    [programId, () => changing.size],
    async ([id]) => {
      // While the program is under change, enrolled keeps its last value.
      if (!changing.has(id)) enrolled.value = Boolean(await coachDb.programs.get(id))
      // Asks for the id anew, since the page may have moved to another program during the wait.
      busy.value = changing.has(programId())
    },
    { immediate: true },
  )

  async function enrollInProgram(program: CoachProgram): Promise<void> {
    // Read once, so that the id taken out of the set at the end is the one that was put in.
    const id = programId()
    changing.add(id)
    try {
      if (!(await finishWhenLocked(install(id, program)))) return
    } catch (error) {
      console.warn('Unable to enrol:', error)
      bus.emit(AppEvent.SHOW_APP_WHISPER, {
        type: 'error',
        messageKey: 'error.errorMessageDownloaded',
      })
      return
    } finally {
      // Runs after the early returns too, so no outcome leaves the program busy.
      changing.delete(id)
    }
    const message = t('coach.enrolledSuccess', { programName: program.name })
    bus.emit(AppEvent.SHOW_APP_WHISPER, { type: 'success', message })
    await promiseTimeout(GO_HOME_AFTER_MS)
    // The download takes a while, and the user may be writing elsewhere by now.
    if (isHere) await router.push('/')
  }

  async function endEnrollment(program: CoachProgram): Promise<void> {
    const id = programId()
    changing.add(id)
    // A failure is not caught here: the program stops being busy, the success message is skipped
    // and the caller gets the error.
    try {
      await coachDb.programs.delete(id)
      await bridge.invoke('renderer->main:deleteCoachProgram', id)
    } finally {
      changing.delete(id)
    }
    const message = t('coach.endProgramSuccess', { programName: program.name })
    bus.emit(AppEvent.SHOW_APP_WHISPER, { type: 'success', message })
  }

  return { enrolled, busy, enrollInProgram, endEnrollment }
}
