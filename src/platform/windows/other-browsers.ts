import { getShellBridge } from "../shell/shell-bridge.ts";
import { observable, type Observable } from "../state/observable.ts";
import { copySoon, getBrowserId } from "../storage/copy-with-host.ts";
import { findOwnersNews, storedOwnersKeys, takeAllNews, takeOwnersNews } from "../storage/owners-store.ts";
import { onBroadcast } from "./broadcast.ts";
import { runInMainWindow } from "./main-window.ts";
import { mainSince } from "./owners-main-window.ts";

const retryMs = 1_000;

/** The chats in which this window is at work. */
export const chatsAtWorkHere = observable<readonly string[]>([]);

/** The folder of the project that this window works for; "" for none. */
export const projectFolderHere = observable<string>("");

const elsewhere = observable<readonly string[]>([]);
/** Those in which windows of other browsers are, as far as the host has told. */
export const chatsAtWorkElsewhere: Observable<readonly string[]> = elsewhere;

let isBrowsersMain = false;

let described = Promise.resolve();

/**
 * Tells the host of this window, so that it hears what other browsers do, and they of its work. Whatever is fetched from
 * the host afterwards holds all that the window could not hear of. Gives back what ends that.
 */
export function startOtherBrowsers(): () => void {
  const { onChatsAtWorkElsewhere, onWindowUnknown, onMainWindowChosen } = getShellBridge() ?? {};
  const stops = [
    onChatsAtWorkElsewhere?.(elsewhere.update), onWindowUnknown?.(describe), chatsAtWorkHere.subscribe(describe), projectFolderHere.subscribe(describe),
    onBroadcast("daravor_owners_store", takeOwnersNews, catchUp),
    onMainWindowChosen?.((isChosen) => {
      if (isChosen === (mainSince.getState() !== null)) return;
      mainSince.update(isChosen ? Date.now() : null);
      describe();
    }),
    runInMainWindow(() => {
      isBrowsersMain = true;
      describe();
      return () => (isBrowsersMain = false);
    }),
  ];
  describe();
  catchUp();
  return () => {
    for (const stop of stops) stop?.();
    void tellHost([]).catch(() => {});
  };
}

/** Finishes when the host has told of the work in other browsers, or can't. */
export function whenOtherBrowsersAreKnown(): Promise<void> {
  return described;
}

/** The host tells this window of changes once it knows it; either may have missed some before. */
function catchUp(): void {
  void described.then(() => findOwnersNews()).then((news) => {
    if (news) takeAllNews(news);
    storedOwnersKeys().forEach(copySoon);
  }).catch(() => {});
}

function describe(): void {
  described = tellHost(chatsAtWorkHere.getState()).catch(() => void setTimeout(describe, retryMs));
}

async function tellHost(chatsAtWork: readonly string[]): Promise<void> {
  await getShellBridge()?.windowDescribe?.({
    browserId: getBrowserId(), chatsAtWork: [...chatsAtWork], projectPath: projectFolderHere.getState(), ...(isBrowsersMain && { mainSince: mainSince.getState() }),
  });
}
