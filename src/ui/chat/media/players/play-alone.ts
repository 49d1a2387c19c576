let playing: HTMLMediaElement | null = null;

/** What played before stops: two voices at once help nobody. */
export function playAlone(media: HTMLMediaElement): void {
  if (playing !== media) playing?.pause();
  playing = media;
}
