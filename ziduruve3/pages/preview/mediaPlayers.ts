import MediaPlayer from '@shared/player/MediaPlayer.vue'
import { h, render } from 'vue'

/** Gives the films and sounds of a text their players. No text can hold an element of this name. */
export function drawPlayers(content: Element): void {
  for (const media of content.querySelectorAll('audio[controls], video[controls]')) {
    const frame = document.createElement('media-player')
    media.removeAttribute('controls')
    media.replaceWith(frame)
    const innerHTML = media.outerHTML
    render(
      h(MediaPlayer, null, () => h('span', { innerHTML })),
      frame,
    )
  }
}

/** Puts the films and sounds back into a copy of the text. */
export function restoreMedia(copy: Element): void {
  for (const frame of copy.querySelectorAll('media-player')) {
    const media = frame.querySelector('audio, video')
    media?.setAttribute('controls', '')
    frame.replaceWith(...(media ? [media] : []))
  }
}
