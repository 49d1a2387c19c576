import { chatStore } from "#conversation/session/chat-store.ts";
import { getShellConnection } from "#platform/shell/shell-bridge.ts";

/** The host may come back with another version: then the files that this page still has to load are gone. Gives back what ends it. */
export function followNewBuild(): () => void {
  const script = document.querySelector<HTMLScriptElement>('script[type="module"][src^="/assets/"]')?.getAttribute("src");
  const connection = getShellConnection()?.status;
  if (!script || !connection) return () => {};
  let wasLost = false;
  return connection.subscribe((status) => {
    wasLost ||= status === "lost";
    if (status !== "connected" || !wasLost) return;
    wasLost = false;
    void fetch("/", { cache: "no-store" }).then((answer) => answer.text()).then((page) => {
      if (page.includes('src="/assets/') && !page.includes(script)) whenIdle(() => location.reload());
    }).catch(() => {});
  });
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
