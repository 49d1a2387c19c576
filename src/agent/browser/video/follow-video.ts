export interface VideoProgress {
  /** Seconds. */
  position: number;
  /** Null for a broadcast that goes on and on. */
  length: number | null;
  speed: number;
  hasEnded: boolean;
  /** The page shows something else by now. */
  isGone: boolean;
}

export type VideoAnswer = VideoProgress | { problem: string };

interface WatchedVideo {
  video: HTMLVideoElement;
  page: string;
  length: number;
  hasEnded: boolean;
  calledAt: number;
  /** What was to be read while it played. */
  lines: string[];
  timer?: ReturnType<typeof setInterval>;
  /** Of its sound, where nothing is to be read. */
  recording?: { recorder: MediaRecorder; parts: Blob[] };
}

export interface VideoWorld {
  daravorVideo?: WatchedVideo;
}

/**
 * Runs in the page, about once a second: plays its largest video, so fast that it ends within `secondsLeft`, and keeps
 * what its captions say. The page itself stops it when nobody asks any more.
 */
export async function followVideo(secondsLeft: number, isBeginning: boolean): Promise<VideoAnswer> {
  const world = globalThis as VideoWorld;
  const page = `${location.pathname}?${new URLSearchParams(location.search).get("v") ?? ""}`;
  const areaOf = (element: Element) => {
    const { left, right, top, bottom } = element.getBoundingClientRect();
    return Math.max(0, Math.min(right, innerWidth) - Math.max(left, 0)) * Math.max(0, Math.min(bottom, innerHeight) - Math.max(top, 0));
  };
  const videosIn = (root: Document | ShadowRoot): HTMLVideoElement[] => [...root.querySelectorAll("*")].flatMap((element) =>
    element.localName === "video" ? [element as HTMLVideoElement] : element.shadowRoot ? videosIn(element.shadowRoot) : []);

  const begin = (): WatchedVideo | null => {
    const [video] = videosIn(document).toSorted((one, other) => areaOf(other) - areaOf(one));
    if (!video || areaOf(video) === 0) return null;
    const watched = world.daravorVideo;
    // The second call goes on where the time of the first was up.
    if (watched?.video === video && watched.page === page && !watched.hasEnded) return watched;
    clearInterval(watched?.timer);
    video.loop = false;
    if (Number.isFinite(video.duration) && video.currentTime > 1) video.currentTime = 0;
    const begun: WatchedVideo = { video, page, length: video.duration, hasEnded: false, calledAt: Date.now(), lines: [] };
    video.addEventListener("ended", () => void (begun.hasEnded = true));
    return begun;
  };

  const keepLines = ({ video, lines }: WatchedVideo) => {
    const cues = [...video.textTracks].flatMap((track) => [...(track.activeCues ?? [])]).map((cue) => (cue as VTTCue).text.replace(/<[^>]*>/g, ""));
    const root = video.getRootNode() as Document | ShadowRoot;
    const box = video.getBoundingClientRect();
    const shown = [...root.querySelectorAll<HTMLElement>('[class*="caption" i], [class*="subtitle" i], [class*="text-track" i]')]
      .filter((element) => {
        const { top, bottom, left, right } = element.getBoundingClientRect();
        const isOver = top < box.bottom && bottom > box.top && left < box.right && right > box.left;
        return isOver && element.checkVisibility() && !element.contains(video) && !element.closest('button, [role="button"], [role^="menu"]');
      })
      .map((element) => element.innerText);
    for (const line of [...cues, ...shown].join("\n").split("\n").map((text) => text.replace(/\s+/g, " ").trim()).filter(Boolean)) {
      const last = lines.at(-1);
      // Some captions grow word by word, others move up line by line.
      if (last && line.startsWith(last)) lines[lines.length - 1] = line;
      else if (!lines.slice(-4).some((known) => known.startsWith(line))) lines.push(line);
    }
  };

  const turnOnCaptions = ({ video }: WatchedVideo) => {
    const tracks = [...video.textTracks].filter(({ kind }) => kind === "captions" || kind === "subtitles");
    const wanted = tracks.find(({ mode }) => mode !== "disabled") ?? tracks.find(({ language }) => language && navigator.language.startsWith(language)) ?? tracks[0];
    // Hidden ones are loaded all the same, and don't cover the picture.
    if (wanted?.mode === "disabled") wanted.mode = "hidden";
    if (wanted) return;
    const switches = (video.getRootNode() as Document | ShadowRoot).querySelectorAll<HTMLElement>('button[aria-pressed="false"]');
    const names = /\b(?:subtitles|captions|cc)\b/i;
    [...switches].find((button) => names.test(`${button.ariaLabel ?? ""} ${button.title} ${button.innerText}`))?.click();
  };

  const watched = isBeginning ? begin() : (world.daravorVideo ?? null);
  if (!watched) {
    if (!isBeginning) return { position: 0, length: null, speed: 1, hasEnded: false, isGone: true };
    return { problem: "There is no video in view on this page. If it comes only after a click on its picture, click that first." };
  }
  const { video } = watched;
  world.daravorVideo = watched;
  watched.calledAt = Date.now();

  // What has ended was an advertisement when another one plays in its place.
  const hasMoved = watched.hasEnded && !video.ended && !video.paused && Math.abs(video.duration - watched.length) > 1;
  if (hasMoved) watched.hasEnded = false;
  watched.length = video.duration;
  const isGone = watched.page !== page || !video.isConnected;
  if (!watched.hasEnded && !isGone && video.paused) {
    const play = () => Promise.race([video.play(), new Promise((resolve) => setTimeout(resolve, 5000))]);
    try {
      await play().catch(() => {
        // Pages may begin with sound only after a person's click.
        video.muted = true;
        return play();
      });
    } catch (error) {
      return { problem: `The video does not play: ${(error as Error).message}` };
    }
  }
  const isLive = !Number.isFinite(video.duration);
  const { recorder } = watched.recording ?? {};
  // Nobody has to listen to what can be read.
  if (recorder?.state === "recording" && watched.lines.length > 0) recorder.stop();
  const speed = isLive || recorder?.state === "recording" ? 1 : Math.min(16, Math.max(2, (video.duration - video.currentTime) / Math.max(1, secondsLeft)));
  // Small corrections all the time would make it stutter.
  if (Math.abs(video.playbackRate - speed) > 0.5) video.playbackRate = speed;
  if (isBeginning) turnOnCaptions(watched);
  watched.timer ??= setInterval(() => {
    keepLines(watched);
    if (Date.now() - watched.calledAt < 3000) return;
    clearInterval(watched.timer);
    watched.timer = undefined;
    video.playbackRate = 1;
    video.pause();
    if (recorder?.state === "recording") recorder.stop();
  }, 150);
  return { position: video.currentTime, length: isLive ? null : video.duration, speed: video.playbackRate, hasEnded: watched.hasEnded, isGone };
}

/** Runs in the page, when the video must not go on. */
export function stopVideo(): void {
  const watched = (globalThis as VideoWorld).daravorVideo;
  if (!watched) return;
  clearInterval(watched.timer);
  watched.timer = undefined;
  watched.video.playbackRate = 1;
  watched.video.pause();
  if (watched.recording?.recorder.state === "recording") watched.recording.recorder.stop();
}
