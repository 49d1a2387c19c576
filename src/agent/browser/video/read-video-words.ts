import type { VideoWorld } from "./follow-video.ts";

export interface VideoWords {
  title: string;
  /** "" where the page has none. */
  captions: string;
  transcript: string;
}

/** Runs in the page: ends the watching, and gives all that the page offers of the video's words. */
export async function readVideoWords(): Promise<VideoWords> {
  const watched = (globalThis as VideoWorld).daravorVideo;
  const title = (document.querySelector("h1")?.innerText || document.title).replace(/\s+/g, " ").trim();
  if (!watched) return { title, captions: "", transcript: "" };
  const { video, lines } = watched;
  clearInterval(watched.timer);
  watched.timer = undefined;
  video.pause();
  video.playbackRate = 1;

  const tracks = [...video.textTracks].map((track) =>
    [...(track.cues ?? [])].map((cue) => (cue as VTTCue).text.replace(/<[^>]*>/g, "").replace(/\s+/g, " ").trim()).join("\n"));
  const [captions = ""] = [lines.join("\n"), ...tracks].toSorted((one, other) => other.length - one.length);

  const buttons = [...document.querySelectorAll<HTMLElement>('button:not([aria-expanded="true"]), [role="button"]')];
  const opener = buttons.find((button) => /^(?:show |open |view |read )?transcript$/i.test((button.ariaLabel || button.innerText).trim()));
  if (opener?.checkVisibility()) {
    opener.click();
    await new Promise((resolve) => setTimeout(resolve, 1500));
  }
  const panels = [...document.querySelectorAll<HTMLElement>('[id*="transcript" i], [class*="transcript" i], [aria-label*="transcript" i]')];
  const texts = panels.filter((panel) => panel.checkVisibility()).map((panel) => panel.innerText.replace(/\n{2,}/g, "\n").trim());
  const [transcript = ""] = texts.filter((text) => text.length > 80).toSorted((one, other) => other.length - one.length);
  return { title, captions, transcript };
}
