/*
 * Mounts a Tiptap editor with only the starter kit into the page's `editor` element.
 */
import { Editor } from '@tiptap/core'
import { StarterKit } from '@tiptap/starter-kit'

new Editor({ element: document.getElementById('editor'), extensions: [StarterKit] })
