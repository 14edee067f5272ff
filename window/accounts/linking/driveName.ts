/*
 * Holds the rules for a drive's name, singly and as one yes-or-no check.
 */
import { atMost, required } from '@window/kit/forms/rules'

export const DEFAULT_DRIVE_NAME = 'My Journal'
export const DRIVE_NAME_LENGTH = 32

export const driveNameRules = [required, atMost(DRIVE_NAME_LENGTH)]
/**
 * Only exactly `true` passes; any other result of a rule is a failure.
 */
export const isDriveName = (name: string) => driveNameRules.every((rule) => rule(name) === true)
