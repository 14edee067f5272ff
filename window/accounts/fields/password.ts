export const PASSWORD_LENGTH = { min: 10, max: 64 }

/** ASCII punctuation but for the backquote and the tilde. */
const SYMBOL = /[!-/:-@[-_{-}]/

/** By the name of each requirement's text. Letters of any script that has cases count. */
export function passwordChecklist(password: string) {
  return {
    password10Chars: password.length >= PASSWORD_LENGTH.min,
    lowercase: password.toUpperCase() !== password,
    uppercase: password.toLowerCase() !== password,
    number: /[0-9]/.test(password),
    specialChar: SYMBOL.test(password),
  }
}

export function isComplex(password: string): boolean {
  const { lowercase, uppercase, number, specialChar } = passwordChecklist(password)
  return lowercase && uppercase && number && specialChar
}

/** A new password is set without its surrounding blanks. */
export function isAcceptablePassword(password: string, confirmation: string): boolean {
  const { length } = password.trim()
  const hasLength = length >= PASSWORD_LENGTH.min && length <= PASSWORD_LENGTH.max
  return hasLength && isComplex(password) && password.trim() === confirmation.trim()
}
