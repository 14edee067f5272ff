/*
 * Rules for form fields that return true or a translated message; text is trimmed first, so
 * `atMost(3)` accepts " abc ".
 */
import { t } from '@window/services/i18n'

export const required = (text: string) => text.trim() !== '' || t('validation.fieldRequired')

export const atLeast = (count: number) => (text: string) =>
  text.trim().length >= count || t('validation.minChars', { count })

export const atMost = (count: number) => (text: string) =>
  text.trim().length <= count || t('validation.maxChars', { count })

export const emailAddress = (text: string) =>
  /^[^\s@]+@[^\s@.]+(?:\.[^\s@.]+)+$/.test(text.trim()) || t('validation.invalidEmail')
