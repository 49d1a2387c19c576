/*
 * Shows up to four banners about storage: saving that fails now, a browser without room, stored
 * text that couldn't be read, and a notice from the host. The first three follow shared state, so
 * they come and go with it; the notice is fetched from the shell and kept here.
 */
import { useEffect, useState } from "react";
import { savingTrouble } from "#conversation/saving/saving-trouble.ts";
import { getShellBridge, getShellConnection } from "#platform/shell/shell-bridge.ts";
import { copyTrouble, isHostsOwn } from "#platform/storage/copy-with-host.ts";
import { keysWithoutRoom } from "#platform/storage/key-value-store.ts";
import { rewrittenKeys } from "#platform/storage/stored-text.ts";
import { onBroadcast } from "#platform/windows/broadcast.ts";
import { useServiceState } from "../kit/hooks/use-service-state.ts";
import { Banner } from "../kit/layout/Banner.tsx";

/** As `reasonOf` says it. */
const fullDisk = "The disk is full.";

/** What can't be saved at the moment, and what was lost. */
export function SavingBanner() {
  const unsavedChats = useServiceState(savingTrouble);
  const unsavedChoices = useServiceState(copyTrouble);
  // Keys that belong to the host don't count, since this banner speaks only of what the browser
  // itself keeps.
  const isBrowserFull = useServiceState(keysWithoutRoom, (keys) => keys.some((key) => !isHostsOwn(key)));
  const rewritten = useServiceState(rewrittenKeys);
  const [notice, setNotice] = useState<string | null>(null);
  useEffect(() => {
    // Without a shell, or with one that has no such call, nothing happens. A failed call leaves
    // the notice as it was.
    const load = () => void getShellBridge()?.dataNoticeLoad?.().then(setNotice, () => {});
    load();
    // Fetches the notice again on a broadcast. What onBroadcast returns serves as the clean-up on
    // unmounting.
    return onBroadcast("daravor_data_notice", load, load);
  }, []);
  // Hides the notice here at once and then tells the host; if that call fails, the banner still
  // stays away for now.
  const dismiss = () => {
    setNotice(null);
    void getShellBridge()?.dataNoticeDismiss?.().catch(() => {});
  };
  // Chats go before settings: when both fail, the banner names only the chats and their reason.
  const reason = unsavedChats ?? unsavedChoices;
  // A host that is gone has a banner of its own.
  const isHostThere = getShellConnection()?.status.getState() !== "lost";
  // A full disk adds "Make room, and" to the advice; this compares the whole text, so another
  // wording of the reason would lose it. A notice that equals the reason isn't shown a second
  // time.
  return (
    <>
      {reason && isHostThere && (
        <Banner tone="failed">
          {`${unsavedChats ? "Your chats" : "Your settings"} can't be saved at the moment: ${reason} ${reason === fullDisk ? "Make room, and leave" : "Leave"} this window open until then. All of it is saved as soon as that works.`}
        </Banner>
      )}
      {isBrowserFull && (
        <Banner tone="failed" onDismiss={() => keysWithoutRoom.update([])}>
          This browser has no more room for your settings and notes: what is new there is gone when you close the studio. Delete old reviews, or forget lessons in the settings.
        </Banner>
      )}
      {rewritten.length > 0 && (
        <Banner tone="waiting" onDismiss={() => rewrittenKeys.update(() => [])}>
          {`The studio couldn't read some of what it had stored in this browser, and begins anew there. What stood there is kept as ${rewritten.map((key) => `"unreadable:${key}"`).join(", ")}.`}
        </Banner>
      )}
      {notice && notice !== reason && (
        <Banner tone="waiting" onDismiss={dismiss}>
          {notice}
        </Banner>
      )}
    </>
  );
}
