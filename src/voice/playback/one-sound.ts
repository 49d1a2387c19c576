/** What sounds from this window, by whichever way it does. */
export interface Sound {
  /** Comes when it has ended, by itself or not. Never rejects. */
  readonly ended: Promise<void>;
  end(): void;
  readonly analyser?: AnalyserNode;
}

export interface SoundToStart {
  silence: () => void;
  /** Not every loudspeaker says when it has finished. */
  longestMs: number;
  analyser?: AnalyserNode;
}

/** One thing sounds at a time: the next one ends it. */
export function createOneSound(): { start(sound: SoundToStart): Sound; current(): Sound | null } {
  let sounding: Sound | null = null;

  return {
    current: () => sounding,
    start({ silence, longestMs, analyser }) {
      sounding?.end();
      let tellEnd = () => {};
      const ended = new Promise<void>((resolve) => (tellEnd = resolve));
      const timer = setTimeout(end, longestMs);
      const sound = { ended, end, analyser };
      sounding = sound;
      return sound;

      function end(): void {
        if (sounding !== sound) return;
        clearTimeout(timer);
        sounding = null;
        tellEnd();
        try {
          silence();
        } catch (error) {
          // The next sound, and whoever wants silence, go on all the same.
          console.warn("A sound could not be ended:", error);
        }
      }
    },
  };
}
