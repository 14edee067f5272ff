/*
 * Sends whole files through the import host and compares the entries, media and errors that come
 * out. The formats are ENEX, mood tables in CSV, and archives of property lists, JSON journals or
 * HTML pages. Small builders such as `enex`, `resource` and `listed` write the input, so that a
 * case shows only what is special about it. Many cases mix sound and damaged parts, to prove that
 * the damage costs no more than its own entry. The numbers in the expected errors are the places
 * of the entries in the file, counted from 1.
 */
import { createHash, randomBytes } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { withDeclaredSize, zipOf } from '@host/files/testing/zips'
import { escapeHtml } from '@shared/html/escapeHtml'
import sharp from 'sharp'
import { expect, test, vi } from 'vitest'
import { ownZone } from '../entryContent'
import {
  failed,
  imported,
  lacking,
  startImportHost,
  tooLarge,
  unreadable,
} from '../testing/importHost'
import { readEnglishDate } from './englishDate'

// Lowers the limit so that a short string can exceed it. Vitest hoists this call above the
// imports, so the importers get the lowered value.
vi.mock('@host/media/limits', () => ({ MAX_MEDIA_FILE_SIZE: 500_000 }))

/**
 * The first line break is the one after the XML declaration. A case below replaces it to put a
 * document type there.
 */
const enex = (...notes: string[]) =>
  `<?xml version="1.0"?>\n<en-export>${notes.map((n) => `<note>${n}</note>`).join('\n')}</en-export>`

/**
 * Both values go in unescaped, so a case can pass entities, CDATA or line breaks as part of the
 * data.
 */
const resource = (data: string, fileName: string) =>
  `<resource><data encoding="base64">${data}</data>
   <resource-attributes><file-name>${fileName}</file-name></resource-attributes></resource>`

test('reads ENEX notes with their attachments', async () => {
  // The second note has no creation date and gets the time of the import, which cannot be before
  // this.
  const start = Date.now()
  // The data of the first two attachments is broken up by line breaks and by an entity.
  // `../../b./..` ends in no usable extension and becomes `.bin`, while the unnamed third takes
  // `.jpg` from its type. The 700,000 digits come to 700,000 / 4 * 3 = 525,000 bytes, above the
  // limit of 500,000.
  const { errors, entries } = await imported(
    'notes.ENEX',
    enex(
      `<title>Milk &lt;&amp; eggs</title><created>20191103T204900Z</created><tag>shop</tag>
       <content><![CDATA[<?xml version="1.0"?><!DOCTYPE en-note SYSTEM "x" [<!ENTITY a "b">]><en-note><div>milk\x0b</div></en-note>]]></content>
       ${resource('\nb2\n5l\n', 'a.png')}${resource('dH&#13;dv', '../../b./..')}
       <resource><data>cGFzdGVk</data><mime>image/jpeg</mime></resource>`,
      resource('A'.repeat(700_000), 'big.mp4') + resource('<![CDATA[dGhyZWU=]]>', 'c.pdf'),
    ),
  )
  // Only the large file is reported. `c.pdf` in the same note is still kept.
  expect(errors).toEqual([tooLarge('Evernote', 2)])
  expect(entries).toMatchObject([
    {
      text: '<h1>Milk &lt;&amp; eggs</h1><div>milk\x0b</div>',
      type: 'html',
      entryDate: new Date('2019-11-03T20:49:00Z'),
      tags: [],
      media: ['.png one', '.bin two', '.jpg pasted'],
    },
    { text: '', media: ['.pdf three'] },
  ])
  expect(entries[1]?.entryDate.getTime()).toBeGreaterThanOrEqual(start)
})

// Runs one set of four files through both formats, since each names its pictures by MD5 digest.
test('keeps attachments in the order in which the text names them', async () => {
  const digest = (data: string) => createHash('md5').update(data).digest('hex')
  const files = ['later', 'first', 'of no place', 'second']
  const note = `<content><![CDATA[<en-note>${['first', 'second', 'later']
    .map((name) => `<en-media hash="${digest(name)}" type="image/png"/>`)
    .join('')}</en-note>]]></content>`
  const resources = files.map((name) => resource(Buffer.from(name).toString('base64'), 'a.png'))
  // The text names an identifier and the archive names a digest. These records tie the two
  // together.
  const photos = files.map((name) => ({ md5: digest(name), identifier: name.toUpperCase() }))
  const text = '![](dayone-moment://FIRST)![](dayone-moment://SECOND)\n![](dayone-moment://LATER)'
  const journal = JSON.stringify({ entries: [{ text, creationDate: 0, photos }] })
  const stored = files.map((name) => [`photos/${digest(name)}.png`, name])
  const archive = await zipOf({ 'Journal.json': journal, ...Object.fromEntries(stored) })

  // The three named files follow the text, and the one without a place comes last.
  const media = ['.png first', '.png second', '.png later', '.png of no place']
  expect((await imported('a.enex', enex(note + resources.join('')))).entries).toMatchObject([
    { media },
  ])
  expect((await imported('a.zip', archive)).entries).toMatchObject([{ media }])
})

test('reports an encrypted passage and attachments that are empty or left out', async () => {
  const holding = (text: string) => `<content><![CDATA[<en-note>${text}</en-note>]]></content>`
  // In turn: an encrypted passage, an attachment without data, a reference to an attachment that
  // is not there, and plain words that only look like a reference. The last must raise no error.
  const notes = [
    holding('a <en-crypt hint="b">UkM=</en-crypt>'),
    resource('', 'empty.png'),
    holding('<en-media type="image/png" hash="c0ffee"/>'),
    holding('<p title="b">hash="c0ffee"</p>'),
  ]
  const { errors, entries } = await imported('a.enex', enex(...notes))
  expect(errors).toEqual([
    lacking('Parts', 'Evernote', 1),
    lacking('Files', 'Evernote', 2),
    lacking('Files', 'Evernote', 3),
  ])
  expect(entries).toMatchObject(notes.map(() => ({ media: [] })))
})

test('decodes an ENEX attachment that spans many reads', async () => {
  // 300,001 is one more than a multiple of 3, so the base64 ends in padding.
  const photo = randomBytes(300_001)
  // 75 is no multiple of 4, so the line breaks fall inside groups of four digits. A decoder that
  // took each line by itself would spoil the photo.
  const lines = photo.toString('base64').replace(/.{75}/g, '$&\r\n')
  const host = await startImportHost()
  await host.importFile('a.enex', enex(resource(lines, 'a.jpg')))
  expect(host.mediaBytes(String(host.received[0]?.mediaFilePaths[0])).equals(photo)).toBe(true)
})

// The second case declares one encoding and is written in another. Its title must come out right
// all the same.
test.each([
  ['ISO-8859-1', 'latin1'],
  ['ISO-8859-1', 'utf8'],
  ['UTF-8', 'utf8'],
] as const)('reads an ENEX file that declares %s and is in %s', async (declared, actual) => {
  const file = enex('<title>Grüße</title>').replace('?>', ` encoding="${declared}"?>`)
  const { errors, entries } = await imported('a.enex', Buffer.from(file, actual))
  expect(errors).toEqual([])
  expect(entries[0]?.text).toBe('<h1>Grüße</h1>')
})

test('keeps the pictures in an ENEX note, and its HEIC photos as JPEG', async () => {
  const host = await startImportHost()
  const heic = readFileSync(new URL('fixtures/red.heic', import.meta.url)).toString('base64')
  // An SVG that is percent-encoded and not base64, to cover the other form of a data address.
  const svg = `data:image/svg+xml,%3csvg xmlns='http://www.w3.org/2000/svg' width='8' height='8'/%3e`
  const png = (
    await sharp({ create: { width: 3, height: 2, channels: 3, background: 'red' } })
      .png()
      .toBuffer()
  ).toString('base64')
  const images = [`data:image/png;base64,${png}`, svg, 'https://a/b.png']
  const content = images.map((src) => `<img src="${src}"/>`).join('\n')
  // `AAAA` is no picture in spite of its name. `Screen at 10.30.15` has an ending that looks like
  // an extension but holds a PNG.
  const notes = enex(
    `<content><![CDATA[<en-note>${content}</en-note>]]></content>${resource(heic, 'a.HEIC')}
     ${resource('AAAA', 'b.heic')}${resource(png, 'Screen at 10.30.15')}`,
  )
  expect(await host.importFile('a.enex', notes)).toEqual([])
  const [{ entryContent, mediaFilePaths } = { mediaFilePaths: [] as string[] }] = host.received
  // A file that sharp cannot read gets a name of its own here, so that it does not fail the whole
  // list.
  const formats = mediaFilePaths.map((address) =>
    sharp(host.mediaBytes(address))
      .metadata()
      .catch(() => ({ format: 'unreadable' })),
  )
  // The three attachments come first, then the two pictures from the text. The HEIC is now a JPEG,
  // the SVG a PNG, and the file that was no picture is kept as it was.
  expect((await Promise.all(formats)).map(({ format }) => format)).toEqual([
    'jpeg',
    'unreadable',
    'png',
    'png',
    'png',
  ])
  expect(mediaFilePaths[2]).toMatch(/\.png$/)
  // The two data pictures left the text as attachments. Only the one with a web address remains.
  expect(entryContent?.text.match(/<img/g)).toHaveLength(1)
})

const note = (title: string) => `<title>${title}</title>`
/**
 * `b` is built from `a`, and `f` points to a file of the system. The expected titles keep `&b;`
 * and `&f;` as typed words, so neither may be expanded.
 */
const LAUGHS =
  '<!DOCTYPE en-export [<!ENTITY a "ha"><!ENTITY b "&a;&a;"><!ENTITY f SYSTEM "/etc/passwd">]>'

// Each row has a name, the file, the titles that must survive and the errors. In the first, the
// cut of 25 characters takes `</en-export>` (12), `</note>` (7) and 6 of the 8 in `</title>`, so
// note B breaks off inside its closing tag. It then fails as entry 2, and the file is reported
// after it.
test.each([
  [
    'cut off',
    enex(note('A'), note('B')).slice(0, -25),
    ['A'],
    [failed('Evernote', 2), unreadable('Evernote')],
  ],
  ['with an open tag', enex(note('A'), '<title>B', note('C')), ['A', 'C'], [failed('Evernote', 2)]],
  [
    'with a stray closing tag',
    enex(note('A'), `${note('B')}</b>`, note('C'), note('D')),
    ['A', 'C', 'D'],
    [failed('Evernote', 2), unreadable('Evernote')],
  ],
  [
    'with entities of its own',
    enex(note('&b;'), note('&f;'), note('C')).replace('\n', LAUGHS),
    ['&amp;b;', '&amp;f;', 'C'],
    [],
  ],
  [
    'with unescaped signs',
    enex(
      note('R & D <3 <!a <? b'),
      note('Fish&nbsp;&amp;&#0; chips ]]>'),
      note(`${'x'.repeat(65_470)} &`),
      `${note('A && B;')}<content><![CDATA[a & b &lt; <br/>]]></content>
       <note-attributes><source-url>https://a/?b=1&c=2</source-url></note-attributes>`,
    ),
    [
      'R &amp; D &lt;3 &lt;!a &lt;? b',
      'Fish\u00A0&amp;&amp;#0; chips ]]&gt;',
      `${'x'.repeat(65_470)} &amp;`,
      'A &amp;&amp; B;</h1>a &#x26; b &#x3C; <br>',
    ],
    [],
  ],
  // A reader that took more than linear time would still be at these when the test's time is up.
  [
    'with elements that never end',
    enex(note('A'), '<a>'.repeat(300_000)),
    ['A'],
    [failed('Evernote', 2), unreadable('Evernote')],
  ],
  [
    'with a tag of countless faults',
    enex(`<a ${'b="" '.repeat(300_000)}/>`, note('B')),
    ['B'],
    [failed('Evernote', 1)],
  ],
  ['that is no XML', 'plain words', [], [unreadable('Evernote')]],
  ['without notes', enex(), [], []],
])('imports what is sound of an ENEX file %s', async (_, file, titles, expectedErrors) => {
  const { errors, entries } = await imported('a.enex', file)
  // Strips a heading tag only at the very start or end. An entry with content after its title
  // therefore keeps `</h1>` in the middle, as one expected text shows.
  const texts = entries.map(({ text }) => text.replace(/^<h1>|<\/h1>$/g, ''))
  expect(texts).toEqual(titles)
  expect(errors).toEqual(expectedErrors)
})

/**
 * 400 elements that are opened and never closed, each with another id.
 */
const OPENED = Array.from({ length: 400 }, (_, id) => `<b id="${id}">`).join('')
const inNote = (content: string) => enex(`<content><![CDATA[${content}]]></content>`)

// Each file repeats a piece of markup that is begun and not finished, or a long run of separators.
// The result matters less than the time: reading must not slow down more than the text grows.
test.each([
  ['a.enex', inNote('<!DOCTYPE'.repeat(8000) + '\t'.repeat(8000) + '[')],
  ['a.enex', inNote('<!DOCTYPE['.repeat(50_000))],
  ['a.enex', enex(`<content>${'&lt;![CDATA['.repeat(50_000)}</content>`)],
  ['a.enex', inNote(`<${'a'.repeat(200_000)}`)],
  ['a.enex', inNote('<a "'.repeat(50_000))],
  ['a.enex', enex(note('&<]'.repeat(100_000)))],
  ['a.enex', inNote(`<en-todo/><p>${OPENED}${'<p>x</p>'.repeat(5000)}`)],
  ['a.csv', `date,note\n2022-10-30,a${','.repeat(200_000)}b`],
  ['a.csv', `date,note\n2022-10-30,${'<a b="" '.repeat(50_000)}`],
  // A reader that took more than linear time would still be at it when the test's time is up.
])('reads hostile text in %s (%#)', async (name, file) => {
  // `[{}]` asks for exactly one entry and leaves its content open.
  expect(await imported(name, file)).toMatchObject({ errors: [], entries: [{}] })
})

test(
  'is soon done with an ENEX file that a crash left full of zeros',
  { timeout: 10_000 },
  async () => {
    // Note A is closed before the zeros begin, so it is imported. The end of the root element is
    // overwritten, so the file is reported as unreadable.
    const file = enex(note('A')).replace('</en-export>', '\0'.repeat(5_000_000))
    const { errors, entries } = await imported('a.enex', file)
    expect(entries).toHaveLength(1)
    expect(errors).toEqual([unreadable('Evernote')])
  },
)

test('reads the mood tracker as real CSV, up to a quote that never closes', async () => {
  // The header starts with a byte order mark, and the year has a column of its own. The first note
  // holds doubled quotes and a line break inside its quotes. `great` is not a known mood, so that
  // entry gets a sentiment of 0.
  const rows = [
    '\uFEFFyear,date,weekday,time,mood,note',
    '2019,November 3,Sunday,8:49 PM,fugly,"Tea, ""cake""\nand rain"',
    '2019,too short',
    '2020,March 1,Sunday,07:05,great,',
    '',
    ',tomorrow,,,good,undated',
    '2020,March 2,Monday,07:05,rad,"cut off',
  ]
  const { errors, entries } = await imported('moods.csv', rows.join('\r\n'))
  // The row `too short` ends before the mood column and fails as 2. The blank line is skipped but
  // counted as 4, so the undated row is 5. The quote that never closes is charged to the file.
  expect(errors).toEqual([failed('Daylio', 2), failed('Daylio', 5), unreadable('Daylio')])
  expect(entries).toMatchObject([
    {
      text: 'Tea, &quot;cake&quot;<br>and rain',
      sentiment: 0.75,
      entryDate: new Date(2019, 10, 3, 20, 49),
    },
    { text: '', sentiment: 0, entryDate: new Date(2020, 2, 1, 7, 5) },
  ])
})

test('a file of empty rows leaves the host time for others', async () => {
  // Counts how often the event loop came round during the import. A loop over 40,000 rows that
  // never gave way would leave it at 0.
  let answers = 0
  const timer = setInterval(() => answers++, 1)
  await imported('moods.csv', `year,date,time,mood\n${'\n'.repeat(40_000)}`)
  clearInterval(timer)
  expect(answers).toBeGreaterThan(5)
})

test('reads the dates and titles of newer mood exports', async () => {
  // `good ` has a space to trim, and `sometime` is no time, so only the day remains. The last
  // three rows put the half of the day in Korean, Chinese and Arabic. The Arabic row also writes
  // its digits in that script, and its day comes from `full_date`.
  const rows = [
    'full_date,date,weekday,time,mood,activities,note_title,note',
    '2022-10-30,30 October,Sunday,10:05 pm,good ,"clean | music","Tea & cake","one < two\nthree"',
    '2022-10-29,October 29,Saturday,22:05,rad,,,<b>bold</b><br>plain\n',
    '2022-10-28,October 28,Friday,sometime,bad,,,',
    '2022-10-27,October 27,Thursday,오후 10:05,meh,,,',
    '2022-10-26,October 26,Wednesday,上午12:05,meh,,,',
    '2022-10-25,٢٥ أكتوبر,الثلاثاء,١٠:٠٥ م,رائع ,,,',
  ]
  const { errors, entries } = await imported('moods.csv', rows.join('\n'))
  expect(errors).toEqual([])
  // `rad` and `bad` are known moods and give a number. The Arabic mood is not, so its word is kept
  // as a tag with a sentiment of 0.
  expect(entries).toMatchObject([
    {
      text: '<h1>Tea &amp; cake</h1>one &lt; two<br>three',
      sentiment: 1.25,
      timezone: ownZone(),
      entryDate: new Date(2022, 9, 30, 22, 5),
      tags: ['clean', 'music'],
    },
    { text: '<b>bold</b><br>plain', entryDate: new Date(2022, 9, 29, 22, 5) },
    { text: '', sentiment: 0.75, entryDate: new Date(2022, 9, 28) },
    { entryDate: new Date(2022, 9, 27, 22, 5) },
    { entryDate: new Date(2022, 9, 26, 0, 5), tags: [] },
    { entryDate: new Date(2022, 9, 25, 22, 5), sentiment: 0, tags: ['رائع'] },
  ])
})

// The word for the half of the day may stand before or after the time, with dots or with unusual
// spaces. `12:05 PG` is a morning time and gives hour 0. `22.05` and `22 h 05` have no such word
// and are read on the 24-hour clock.
test.each([
  ['PM 10:05', 22],
  ['10:05 μ.μ.', 22],
  ['10:05 π.μ.', 10],
  ['清晨5:05', 5],
  ['10:05 PTG', 22],
  ['12:05 PG', 0],
  ['10:05\u202Fp.\u00A0m.', 22],
  ['22\u00A0h\u00A005', 22],
  ['22.05', 22],
])('reads the time %j of a mood', async (time, hour) => {
  const { entries } = await imported('moods.csv', `date,time\n2022-10-30,${time}`)
  expect(entries).toMatchObject([{ entryDate: new Date(2022, 9, 30, hour, 5) }])
})

// Each row means 8 September 2021. `9/8/2021` could also be 9 August, but the 8 in `8-Sep`
// decides. In the third row the short date has three numbers and cannot help, so `Wednesday` does.
// `2021/9/8` has only one reading that is a valid date.
test.each([
  ['full_date,date,weekday', '9/8/2021,8-Sep,Wednesday'],
  ['full_date,date,weekday', '08/09/2021,8-Sep,Mittwoch'],
  ['full_date,date,weekday', '9/8/21,9/8/26,Wednesday'],
  ['full_date,date,weekday', '08.09.2021,8. Sep,Mittwoch'],
  ['full_date,date,weekday', '2021/9/8,9月8日,水曜日'],
  ['year,date,weekday', '2021,8-Sep,Wednesday'],
])('reads the date of a mood that a spreadsheet saved as %s %s', async (columns, date) => {
  // The row stops after the mood, two fields short of the header. That is allowed, since only
  // empty fields were left out.
  const rows = `${columns},time,mood,activities,note\n${date},10:05:00 PM,rad`
  const { errors, entries } = await imported('moods.csv', rows)
  expect(errors).toEqual([])
  expect(entries).toMatchObject([{ entryDate: new Date(2021, 8, 8, 22, 5), sentiment: 1.75 }])
})

const GREETING = 'Grüße – aus <Köln>'
/**
 * Byte 0x96 is the dash in the Windows code page. Written as Latin-1, each character becomes one
 * byte, so the result is not valid UTF-8.
 */
const western = Buffer.from(GREETING.replace('–', '\x96'), 'latin1')
/**
 * Holds the header and the date only. The note follows as raw bytes, so each case can choose its
 * encoding.
 */
const semicolons = Buffer.from('date;note\r\n2022-10-30;')

// `<b>` without `</b>` was typed and is escaped. Where a pair such as `<b>` and `</b>` is found,
// the note counts as HTML, and `&amp;` must not be escaped a second time. In a plain note the `&`
// of `R&D` is escaped.
test.each([
  ['felt <a bit> better, a<b then b>a', 'felt &lt;a bit&gt; better, a&lt;b then b&gt;a'],
  ['R&D <b> and <3', 'R&amp;D &lt;b&gt; and &lt;3'],
  ['<b>R&amp;D</b> <i> <3', '<b>R&amp;D</b> &lt;i&gt; &lt;3'],
  ["<a href='b'>c</a><p>&lt;d>", "<a href='b'>c</a>&lt;p&gt;&lt;d>"],
])('reads the mood note %j', async (given, text) => {
  const { entries } = await imported('moods.csv', `date,note\n2022-10-30,"${given}"`)
  expect(entries).toMatchObject([{ text }])
})

// The third value lists the expected notes, and the greeting stands in where it is left out. `one,
// two` is split at its comma and joined again, while the commas after `three` are dropped as empty
// fields. The last file gives no clue to its alphabet, so nothing is imported.
test.each<[string, string | Buffer, string[]?]>([
  ['in the encoding of Windows', Buffer.concat([semicolons, western])],
  ['for the Mac', Buffer.from('date,note\r2022-10-30,Gr\x9F\xA7e \xD0 aus <K\x9Aln>', 'latin1')],
  ['as "Unicode text"', Buffer.from(`\uFEFFdate\tnote\r\n2022-10-30\t${GREETING}`, 'utf16le')],
  ['with the line ends of old', `date,note\r2022-10-30,${GREETING}`],
  ['without quotes', 'date,note\n2022-10-30,one, two\n2022-10-31,three,,\n', ['one, two', 'three']],
  ['in Cyrillic of a kind not told', Buffer.concat([semicolons, Buffer.alloc(9, 0xe4)]), []],
])('reads a mood CSV that a spreadsheet saved %s', async (_, file, texts = [GREETING]) => {
  const { errors, entries } = await imported('moods.csv', file)
  expect(entries.map(({ text }) => text)).toEqual(texts.map(escapeHtml))
  // An empty list of texts means that the file was refused, and only then is an error expected.
  expect(errors).toEqual(texts.length > 0 ? [] : [unreadable('Daylio')])
})

/**
 * The entry that the property list and the JSON archive must both give, so the two mappers are
 * held to one result.
 */
const moment = {
  text: 'Hello',
  type: 'markdown',
  entryDate: new Date('2015-06-07T08:09:10Z'),
  timezone: 'Asia/Tokyo',
  address: 'Park',
  location: { lat: 35.5, lng: 139.5 },
  favourite: true,
  tags: ['a', 'b'],
  media: ['.jpg photo'],
}

test('reads an archive of property lists', async () => {
  const plist = (keys: string) => `<?xml version="1.0"?><plist><dict>${keys}</dict></plist>`
  const created = '<key>Creation Date</key><date>2015-06-07T08:09:10Z</date>'
  // Takes the latitude alone, so that entry B can have 0 there.
  const place = (latitude: number) => `<key>Location</key><dict>
    <key>Place Name</key><string>Park</string>
    <key>Latitude</key><real>${latitude}</real><key>Longitude</key><real>139.5</real></dict>`
  // The files that begin with `._` hold no entry and must neither be imported nor counted. The
  // text of A has a bare `&` and a control character, which XML forbids, and still has to be read.
  const { errors, entries } = await imported(
    'a.zip',
    await zipOf({
      '__MACOSX/j/entries/._A.doentry': 'attributes',
      'j/entries/._A.doentry': 'attributes',
      'j/entries/A.doentry': plist(`${created}${place(35.5)}
        <key>Entry Text</key><string>![](dayone-moment://1)\nR & D\x0b</string>
        <key>Time Zone</key><string>Asia/Tokyo</string><key>Starred</key><true/>
        <key>Tags</key><array><string>a</string><string>b</string></array>`),
      'j/entries/B.doentry': plist(`${created}${place(0)}<key>Entry Text</key><string/>`),
      'j/entries/C.doentry': plist('<key>Entry Text</key><string>undated</string>'),
      'j/photos/A.jpg': 'photo',
    }),
  )
  // C has no creation date. Its number is 3, after A and B.
  expect(errors).toEqual([failed('Dayone V1', 3)])
  // What B must look like: a latitude of 0 counts as no location, and a missing time zone falls
  // back to the zone of the host.
  const bare = { text: '', timezone: ownZone(), location: null, tags: [], media: [] }
  expect(entries).toMatchObject([{ ...moment, text: 'R & D' }, bare])
})

test('reads an archive with one JSON list of entries', async () => {
  // The space before `a` and the empty tag must be gone in the result. The digest `missing` has no
  // file in the archive.
  const entry = {
    text: 'Hello ![](dayone-moment://1)',
    creationDate: '2015-06-07T08:09:10Z',
    timeZone: 'Asia/Tokyo',
    location: { placeName: 'Park', latitude: 35.5, longitude: 139.5 },
    starred: true,
    tags: [' a', 'b', ''],
    photos: [{ md5: 'm1' }, { md5: 'missing' }],
  }
  // The photo is there, so only the video can cause the report.
  const withVideo = { photos: [{ md5: 'm1' }], videos: [{ md5: 'v1' }] }
  const { errors, entries } = await imported(
    'a.zip',
    await zipOf({
      'Unpacked/Journal.json': JSON.stringify({
        entries: [null, entry, { ...entry, photos: [{ md5: 'm1' }] }, { ...entry, ...withVideo }],
      }),
      'Unpacked/photos/m1.jpg': 'photo',
      'Unpacked/photos/m2.jpg': 'of no entry',
    }),
  )
  // The second misses a photo and the fourth a video.
  expect(errors).toEqual([
    failed('Dayone V2', 1),
    lacking('Files', 'Dayone V2', 2),
    lacking('Files', 'Dayone V2', 4),
  ])
  // Entries with something missing are imported all the same, each with the photo that was found.
  expect(entries).toMatchObject([moment, moment, moment])
})

test('reads several Day One exports that were packed into one', async () => {
  // Lists photos by digest alone, without identifiers and without any text that names them.
  const journal = (...digests: string[]) =>
    JSON.stringify({
      entries: [{ creationDate: '2020-01-02', photos: digests.map((md5) => ({ md5 })) }],
    })
  const archive = await zipOf({
    'May/Journal.json': journal('m1'),
    'May/photos/m1.jpg': 'first',
    'June/Journal.json': journal('m1', 'm2'),
    'June/photos/m1.jpg': 'first',
    'June/photos/m2.jpg': 'second',
  })
  // The entry of June comes first although May was packed first. `m1.jpg` lies in both folders,
  // yet each entry gets it once.
  expect(await imported('a.zip', archive)).toMatchObject({
    errors: [],
    entries: [{ media: ['.jpg first', '.jpg second'] }, { media: ['.jpg first'] }],
  })
})

const listed = (text: string) => JSON.stringify({ text, creationDate: 0, tags: [] })
/**
 * Has characters of two and four bytes in UTF-8, which a read may cut in half. The quote, brackets
 * and backslash inside the string must not be taken for the end of an entry or of the list.
 */
const LONG = 'é🌄"],{\\'.repeat(20_000)

// Each list brings its own closing brackets, because the file below ends with it. A damaged entry
// is charged to its number. A list that breaks off, or is no list, is charged to the journal, and
// entries before the break stay.
test.each([
  ['that spans many reads', `[${listed(LONG)},\n${listed('B')}], "more": [1]}`, [LONG, 'B'], []],
  ['with a damaged entry', `[{"text": ?}, ${listed('B')}]}`, ['B'], [failed('Dayone V2', 1)]],
  ['that is cut off', `[${listed('A')}, {"text": "B`, ['A'], [unreadable('JSON')]],
  ['that is empty', '[ ]}', [], []],
  ['that is no list', '7}', [], [unreadable('JSON')]],
])('imports what is sound of a JSON list %s', async (_, list, texts, expectedErrors) => {
  // The `entries` inside `metadata` is a decoy: only the one at the top level counts. The byte
  // order mark and the space before the colon must not disturb the reader.
  const json = `\uFEFF{"metadata": {"entries": [0]}, "entries" : ${list}`
  const { errors, entries } = await imported('a.zip', await zipOf({ 'Journal.json': json }))
  expect(entries.map(({ text }) => text)).toEqual(texts)
  expect(errors).toEqual(expectedErrors)
})

test('leaves no gap in the text where a picture was', async () => {
  // `P` stands for a reference: alone in a paragraph, twice in one, alone on a line and at the end
  // of a line. A paragraph goes with its blank line and a line with its break, so `B\nP\nC`
  // becomes `B\nC`. The space after `D` is trimmed.
  const text = 'A\n\nP\n\nPP\n\nB\nP\nC\nP\n\nD P'.replaceAll('P', '![](dayone-moment://1)')
  const json = `{"entries": [${listed(text)}]}`
  const { entries } = await imported('a.zip', await zipOf({ 'Journal.json': json }))
  expect(entries).toMatchObject([{ text: 'A\n\nB\nC\n\nD' }])
})

test('reads every journal of an archive, also after a damaged one', async () => {
  // `A.json` breaks off after its first entry. `other.json` has no list of entries and must not be
  // reported.
  const archive = await zipOf({
    'A.json': `{"entries": [${listed('A')}, `,
    'B.json': `{"metadata": {}, "entries": [${listed('B')}]}`,
    'C.json': `{"entries": [null, ${listed('C')}]}`,
    'other.json': '{"a": 1}',
  })
  const { errors, entries } = await imported('a.zip', archive)
  expect(entries.map(({ text }) => text)).toEqual(['A', 'B', 'C'])
  // The count runs on from journal to journal: A is 1, B is 2, so the `null` in `C.json` is 3.
  expect(errors).toEqual([failed('Dayone V2', 3), unreadable('JSON')])
})

test('reads an archive of pages, also after damaged ones, and turns HEIC pictures into JPEG', async () => {
  const host = await startImportHost()
  // The page `1.html` is the sound one, with a long run of spaces inside its date. It names a
  // picture that is not there, an icon that is no picture of the entry, and one video twice.
  const archive = await zipOf({
    'J/Entries/._1.html': 'attributes',
    'J/Entries/00.html': 'damaged',
    'J/Entries/01.html': '<!doctype html><title>cut o',
    'J/Entries/1.html': `<!doctype html><HTML><style>
      p.p1 {margin: 0.0px; font: 17.0px '.SF UI'}
      span.s1 {font-weight: normal; font-style: normal; font-size: 17.00px}
      span.s2 {font-family: '.SFUI'; font-weight: bold; font-style: italic; font-size: 17.00px}</style><div class="a pageHeader"> Sunday, November 3,${' '.repeat(300_000)}2019 </div>
      <img src="../Resources/a.HEIC"><img src="../Resources/gone.png">
      <img class="mediaPlayIcon" src="../Resources/play.png">
      <video src="../Resources/b.mov"><source src="../Resources/b.mov"></video><audio src="../Resources/My%20voice.m4a"></audio>
      <div class="title">A &lt;b&gt; day</div><div class="bodyText"><p>Text & more<br>x</p>
      <span class="s1">plain</span><span class="s2">marked</span></div>`,
    'J/Entries/2.html': '<div class="pageHeader">Entry 2</div>',
    'J/Resources/a.HEIC': readFileSync(new URL('fixtures/red.heic', import.meta.url)),
    'J/Resources/b.mov': 'video',
    'J/Resources/My voice.m4a': 'voice',
    'J/Resources/play.png': 'icon',
  })
  // The archive now declares a size of 1 for this page, which does not fit its content, so reading
  // it must fail.
  const damaged = withDeclaredSize(archive, 'J/Entries/00.html', 1)
  // `01.html` breaks off in its title, and `Entry 2` is no date. The `._1.html` beside them takes
  // no number.
  expect(await host.importFile('a.zip', damaged)).toEqual([
    failed('Apple Journal', 1),
    failed('Apple Journal', 2),
    failed('Apple Journal', 4),
  ])
  // The video is attached once and the icon not at all. The style sheet does not come along, so
  // bold and italic move from the class `s2` into the element itself. `s1` says nothing but normal
  // and gets no style.
  expect(host.entries()).toMatchObject([
    {
      text: `<h1>A &lt;b&gt; day</h1><p>Text &#x26; more<br>x</p>
      <span class="s1">plain</span><span class="s2" style="font-weight: bold; font-style: italic">marked</span>`,
      entryDate: new Date(2019, 10, 3),
      media: [expect.stringMatching(/^\.jpg /), '.mov video', '.m4a voice'],
    },
  ])
  const picture = sharp(host.mediaBytes(String(host.received[0]?.mediaFilePaths[0])))
  // The sides of 64 show that the whole picture was converted, not only its name.
  expect(await picture.metadata()).toMatchObject({ format: 'jpeg', width: 64, height: 64 })
})

// A date without a zone is read in the local one. `Entry 1 2019` has the form of a date but names
// no month, and `February 30` does not exist, so both give null.
test.each([
  ['2019-11-03T20:49:00Z', new Date('2019-11-03T20:49:00Z')],
  ['2019-11-03', new Date(2019, 10, 3)],
  ['Sunday 3 November 2019', new Date(2019, 10, 3)],
  ['2019-11-03 8:49 p. m.', new Date(2019, 10, 3, 20, 49)],
  ['Sept. 3rd, 2019 at 12:05\u202FAM', new Date(2019, 8, 3, 0, 5)],
  ['February 30, 2019', null],
  ['Entry 1 2019', null],
  ['12', null],
])('reads the date %j', (text, date) => {
  expect(readEnglishDate(text)).toEqual(date)
})
