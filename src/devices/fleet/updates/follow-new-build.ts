import { chatStore } from "#conversation/session/chat-store.ts";
import { partIsGone } from "#platform/load-part.ts";
import { getShellConnection } from "#platform/shell/shell-bridge.ts";

/** The studio may be another version after a restart: then the files that this page still has to load are gone. Gives back what ends it. */
export function followNewBuild(): () => void {
  const script = document.querySelector('script[type="module"][src^="/assets/"]')?.getAttribute("src");
  if (!script) return () => {};
  const hasChanged = async () => {
    const page = await fetch("/", { cache: "no-store" }).then((answer) => answer.text(), () => "");
    return page.includes('src="/assets/') && !page.includes(script);
  };
  const look = async () => void ((await hasChanged()) && whenIdle(() => location.reload()));
  // What the owner has just opened is missing: there is nothing to wait for.
  const onMissing = () => void hasChanged().then((isNew) => isNew && location.reload());
  addEventListener(partIsGone, onMissing);
  const connection = getShellConnection()?.status;
  let wasLost = false;
  const stopLooking = connection ? connection.subscribe((status) => {
    if (status === "connected" && wasLost) void look();
    wasLost = status !== "connected";
  }) : lookWhileShown(look);
  return () => {
    removeEventListener(partIsGone, onMissing);
    stopLooking();
  };
}

const lookAgainMs = 60_000;

/** A phone has no line to the host: it hears of nothing while its screen is off, nor while it stays on. */
function lookWhileShown(look: () => Promise<void>): () => void {
  const listener = () => void (document.visibilityState === "visible" && look());
  document.addEventListener("visibilitychange", listener);
  const timer = setInterval(listener, lookAgainMs);
  return () => {
    document.removeEventListener("visibilitychange", listener);
    clearInterval(timer);
  };
}

/** A turn would end with its page. */
export function whenIdle(act: () => void): void {
  const stopFollowing = chatStore.subscribe(look);
  look();
  function look(): void {
    if (chatStore.getState().busySessionId !== null) return;
    stopFollowing();
    act();
  }
}
