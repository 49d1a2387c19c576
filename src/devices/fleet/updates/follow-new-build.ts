import { chatStore } from "#conversation/session/chat-store.ts";
import { getShellConnection } from "#platform/shell/shell-bridge.ts";

/** The studio may be another version after a restart: then the files that this page still has to load are gone. Gives back what ends it. */
export function followNewBuild(): () => void {
  const script = document.querySelector('script[type="module"][src^="/assets/"]')?.getAttribute("src");
  if (!script) return () => {};
  const look = async () => {
    const page = await fetch("/", { cache: "no-store" }).then((answer) => answer.text(), () => "");
    if (page.includes('src="/assets/') && !page.includes(script)) whenIdle(() => location.reload());
  };
  const connection = getShellConnection()?.status;
  if (!connection) return onReturn(look);
  let wasLost = false;
  return connection.subscribe((status) => {
    if (status === "connected" && wasLost) void look();
    wasLost = status !== "connected";
  });
}

/** A phone hears of nothing while its screen is off. */
function onReturn(look: () => Promise<void>): () => void {
  const listener = () => void (document.visibilityState === "visible" && look());
  document.addEventListener("visibilitychange", listener);
  return () => document.removeEventListener("visibilitychange", listener);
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
