/** Null where nothing is being started: the studio runs, or this window shows nothing before it does. */
let start: Promise<void> | null = null;
let isComing = false;
const bringing: (() => Promise<unknown>)[] = [];

/** What the first screen does without: it loads as soon as that stands, or with its first use. */
export interface LaterPart<Part> {
  /** Undefined until it is there. */
  readonly now: Part | undefined;
  /** Acts at once where the part is there, else as soon as it is: a click of the first moments isn't lost. */
  use<Result>(act: (part: Part) => Result | Promise<Result>): Result | Promise<Result>;
  /** Calls the listener when the part arrives. Gives back what ends that. */
  subscribe(listener: () => void): () => void;
}

export function laterPart<Part>(load: () => Promise<Part>): LaterPart<Part> {
  let now: Part | undefined;
  let coming: Promise<Part> | undefined;
  const bring = () => (coming ??= onceStudioRuns(load).then((part) => (now = part)));
  bringing.push(bring);
  return {
    get now() {
      return now;
    },
    use: (act) => (now === undefined ? bring().then(act) : act(now)),
    subscribe(listener) {
      let tell = listener;
      if (now === undefined) void bring().then(() => tell());
      return () => void (tell = () => {});
    },
  };
}

/** What works with the studio's services waits for them. */
export async function onceStudioRuns<Part>(load: () => Promise<Part>): Promise<Part> {
  await start;
  return load();
}

/** Also while what was left for later is on its way: only then can all be heard that is asked of it. */
export function isStudioStarting(): boolean {
  return isComing;
}

/** Starts the studio behind the first screen, and brings all that this has left for later: the host may be gone when it is needed. */
export async function startBehindScreen(load: () => Promise<() => void>): Promise<void> {
  isComing = true;
  start = load().then((run) => {
    start = null;
    run();
  });
  await start;
  void bringLaterParts().then(() => (isComing = false));
}

export function bringLaterParts(): Promise<unknown> {
  return Promise.allSettled(bringing.map((bring) => bring()));
}
