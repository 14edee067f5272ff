/*
 * Builds the record of what is active at the selection of a screenplay editor. statesBy asks its
 * questions through a test function, so the live editor and the initial record share one shape and
 * can't drift apart.
 */
import type { Editor } from '@tiptap/core'
import type { ScreenplayActiveStates } from '@shared/frames/screenplay'

type ActivityTest = (name: string, attributes?: object) => boolean

function statesBy(isActive: ActivityTest): ScreenplayActiveStates {
  const forced = isActive('forcedParagraph')
  // With the caret in a level 2 heading, find stops at 2. Outside these three levels it finds
  // nothing, and 0 marks the heading as inactive.
  const level = [1, 2, 3].find((level) => isActive('heading', { level })) ?? 0
  return {
    paragraph: {
      active: forced || isActive('paragraph'),
      center: isActive('paragraph', { textAlign: 'center' }),
      forced,
    },
    sceneHeading: isActive('sceneHeading'),
    character: { active: isActive('character'), dual: isActive('character', { dual: true }) },
    dialogue: { active: isActive('dialogue'), lyrics: isActive('dialogue', { lyrics: true }) },
    transition: isActive('transition'),
    synopsis: isActive('synopsis'),
    boneyard: isActive('boneyard'),
    heading: { active: level > 0, level },
    table: isActive('table'),
    bold: isActive('bold'),
    italic: isActive('italic'),
    underline: isActive('underline'),
  }
}

export const initialActiveStates = statesBy(() => false)

export function readActiveStates(editor: Editor): ScreenplayActiveStates {
  return statesBy((name, attributes) => editor.isActive(name, attributes))
}
