/*
 * Listens to the shell for two things, a restart under way and the state of the connection, and
 * draws a banner once the connection has stayed lost for a while. The restart notice alone shows
 * nothing; it just decides which of the two texts a later loss gets. In a place without a shell
 * bridge or connection it stays silent.
 */
import { useEffect, useState } from "react";
import { getShellBridge, getShellConnection } from "#platform/shell/shell-bridge.ts";
import { BrandConfig } from "#settings/brand-config.ts";
import { Banner } from "#ui/kit/layout/Banner.tsx";

/** A host that restarts is back before anybody has to know. */
const lostHostPatienceMs = 1_500;

/** Without its host the studio only waits. This says so, and what to do. */
export function HostLostBanner() {
  const [isLost, setIsLost] = useState(false);
  const [isUpdating, setIsUpdating] = useState(false);
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const stops = [
      getShellBridge()?.onStudioRestart?.(() => setIsUpdating(true)),
      getShellConnection()?.status.subscribe((status) => {
        // Each status ends the wait before it. A host lost and back after 800 ms never shows the
        // banner, and a second "lost" starts the 1500 ms again.
        clearTimeout(timer);
        if (status === "lost") timer = setTimeout(() => setIsLost(true), lostHostPatienceMs);
        else {
          setIsLost(false);
          // Otherwise a later crash would still be told as a new version starting.
          setIsUpdating(false);
        }
      }),
    ];
    // Without a bridge or connection an entry is undefined, hence the optional call. The timer
    // goes too, so that it sets no state after the unmount.
    return () => {
      for (const stop of stops) stop?.();
      clearTimeout(timer);
    };
  }, []);
  if (!isLost) return null;
  if (isUpdating) return <Banner tone="running">{`${BrandConfig.studioName} starts its new version.`}</Banner>;
  return <Banner tone="failed">{`${BrandConfig.studioName} has stopped on this computer. Start it again, and everything here goes on.`}</Banner>;
}
