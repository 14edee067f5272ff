/*
 * Holds the fixed content of the coach as plain data: authors, programs, templates, categories and
 * articles. The content host joins the parts when it is constructed. The key of a program or
 * template becomes its slug and part of its file paths, its author id is replaced by the author's
 * record, and categories pick their members by slug. Order matters too, since the first program
 * and the first template are the ones featured.
 */
import type { Scene } from '../../views/seed/landscapes'

/**
 * Left without a type annotation so that the keys stay literal and can form `AuthorId`. `look`
 * holds the colours for the portrait and is stripped before the author is served; where it is
 * undefined, no picture is published.
 */
export const AUTHORS = {
  maren: {
    name: 'Maren Holloway',
    description:
      'Maren taught night classes in memoir for twenty years. She believes that anyone who can describe a breakfast can describe a life.',
    link: 'https://maren.example/about',
    look: { ground: '#f6d5b8', skin: '#e3a981', hair: '#7a3b22', shirt: '#3f6f62' },
  },
  tobias: {
    name: 'Tobias Anand',
    description:
      'Tobias is a counsellor and a long-distance walker. His prompts are short enough to carry up a hill.',
    link: 'https://tobias.example',
    look: { ground: '#cfe3f5', skin: '#a86f4b', hair: '#211a1a', shirt: '#d08a2e' },
  },
  /** She has neither a portrait nor a site. */
  ines: {
    name: 'Inês Okafor',
    description: 'Inês studies sleep, and writes three lines every night before her own.',
    link: '',
    look: undefined,
  },
}
/**
 * Resolves to 'maren' | 'tobias' | 'ines', so an item that names any other author fails to
 * compile.
 */
export type AuthorId = keyof typeof AUTHORS

/**
 * The slug is not among these fields, because it is the key under which the item is stored.
 */
interface Item {
  name: string
  /**
   * Served as `description_short`, while `description` keeps its name.
   */
  summary: string
  description: string
  /**
   * Plain text with no tie to the categories, which go by slug alone.
   */
  tag: string
  author: AuthorId
  /**
   * A program serves this as `bg_color`. A template's record leaves it out, and the colour shows
   * only in its picture.
   */
  color: string
}

export interface Program extends Item {
  /**
   * Chooses the landscape for both the program's picture and the `cover.jpg` in its archive.
   */
  scene: Scene
  /** Heading and prompt. */
  days: [string, string][]
}

export interface Template extends Item {
  /**
   * Each becomes a heading with an empty paragraph below it, and a line in the picture. The text
   * enters the HTML and the SVG as it stands, so keep it free of `<` and `&`. The picture has room
   * for three: a fourth would start at 570 of 576 pixels.
   */
  questions: string[]
}

/**
 * The number of `days` is served as the duration, 7 for the first program and 3 for the others.
 * Heading and prompt are joined by `:::` on one line of the archive's text, so neither may contain
 * that mark or a line break.
 */
export const PROGRAMS: Record<string, Program> = {
  'quiet-mornings': {
    name: 'Quiet Mornings',
    summary: 'Ten minutes on the page before the day has its say.',
    description:
      'The first thoughts of the day are the least rehearsed. For one week you will catch them before the news and the errands do. Each prompt takes about as long as a cup of tea, and none has a wrong answer.',
    tag: 'Habits',
    author: 'maren',
    color: '#4a5aa0',
    scene: 'dawn',
    days: [
      ['Begin where you are', 'Describe the **first five things** you noticed this morning.'],
      ['What you carried over', 'Which thought from yesterday was still there when you woke?'],
      ['The weather inside', 'Give your mood a forecast, with an outlook for the evening.'],
      ['One thing that matters', 'If only one thing gets done today, which should it be?'],
      ['Somebody else’s morning', 'Picture a person you miss, starting their day right now.'],
      ['Room to spare', 'What could you leave out today without anyone minding?'],
      ['Look back, gently', 'Reread your week. Which sentence **surprises you** most?'],
    ],
  },
  'small-thanks': {
    name: 'Small Thanks',
    summary: 'Gratitude for things too ordinary to have been thanked.',
    description: 'Three days of noticing what quietly works, and who keeps it working.',
    tag: 'Gratitude',
    author: 'maren',
    color: '#b5502f',
    scene: 'dunes',
    days: [
      ['A faithful object', 'Thank something you have used every day for years.'],
      ['A stranger', 'Whose work made today easier, though you never met?'],
      ['Your earlier self', 'Which old decision are you still living well on?'],
    ],
  },
  'walk-and-write': {
    name: 'Walk and Write',
    summary: 'Take a question outside and bring an answer home.',
    description:
      'Read the prompt, walk for twenty minutes, then write before you take off your shoes.',
    tag: 'Outdoors',
    author: 'tobias',
    color: '#2c6650',
    scene: 'forest',
    days: [
      ['The usual way', 'Find three things on your usual route that you have never seen.'],
      ['Ears first', 'List the sounds you passed, from the nearest to the farthest.'],
      ['The other turning', 'Go where you never do. What had you expected to find?'],
    ],
  },
  'lights-out': {
    name: 'Lights Out',
    summary: 'Put the day down so that you can sleep.',
    description:
      'A worry on paper keeps until morning. Three evenings to practise leaving it there.',
    tag: 'Sleep',
    author: 'ines',
    color: '#232d66',
    scene: 'night',
    days: [
      ['Empty your pockets', 'Write down everything unfinished, and when you will return to it.'],
      ['Enough for today', 'What did you do today that was good enough?'],
      ['A place to drift to', 'Describe, slowly, a room in which you once slept well.'],
    ],
  },
}

/**
 * A slug here must differ from the program slugs and the author ids as well. All three publish a
 * picture at `/<slug or id>.jpg`, and a later one would replace the earlier.
 */
export const TEMPLATES: Record<string, Template> = {
  'weekly-review': {
    name: 'Weekly Review',
    summary: 'Close one week properly before you open the next.',
    description:
      'Three questions for a Sunday evening. Answer quickly: the first thing that comes to mind is usually the one that mattered.',
    tag: 'Reflection',
    author: 'tobias',
    color: '#2f8f83',
    questions: ['What went well?', 'What wore me out?', 'What comes next?'],
  },
  'travel-day': {
    name: 'Travel Day',
    summary: 'Keep the details that photographs leave out.',
    description: 'In ten years you will remember the cathedral. This is for everything else.',
    tag: 'Travel',
    author: 'maren',
    color: '#d9803f',
    questions: ['Where I woke up', 'The best thing I ate', 'Something I overheard'],
  },
  'dream-log': {
    name: 'Dream Log',
    summary: 'Catch it in the two minutes before it fades.',
    description: 'Write in the present tense, and leave the meaning for later.',
    tag: 'Sleep',
    author: 'ines',
    color: '#7461c2',
    questions: ['Where was I?', 'Who was there?', 'How did it feel?'],
  },
}

/**
 * The slugs are plain strings that the compiler does not check. One that matches no item adds no
 * member to the category and raises no error.
 */
const category = (id: string, title: string, description: string, ...slugs: string[]) => ({
  id,
  title,
  description,
  slugs,
})

/**
 * A program may sit in several categories, as 'quiet-mornings' does in 'start' and 'calm'. The id
 * names the category's own file, such as `programCategories/start.json`.
 */
export const PROGRAM_CATEGORIES = [
  category(
    'start',
    'Start Here',
    'For a first week of writing.',
    'quiet-mornings',
    'small-thanks',
    'walk-and-write',
  ),
  category(
    'calm',
    'Find Some Calm',
    'Slow down at either end of the day.',
    'lights-out',
    'quiet-mornings',
  ),
  category('outside', 'Out of Doors', 'Prompts that need a pair of shoes.', 'walk-and-write'),
  category('others', 'Other People', 'Those who share your days.', 'small-thanks'),
]

export const TEMPLATE_CATEGORIES = [
  category('routine', 'Routines', 'Pages to come back to.', 'weekly-review', 'dream-log'),
  category('away', 'Away from Home', 'For days unlike the others.', 'travel-day'),
]

/**
 * Every program and template lists all of these as related. The host works on a deep copy, so what
 * a test changes there does not reach this array.
 */
export const ARTICLES = [
  {
    type: 'article',
    title: 'Why a short entry beats a perfect one',
    link: 'https://reading.example/short',
  },
  { type: 'podcast', title: 'A notebook by the kettle', link: 'https://reading.example/kettle' },
]
