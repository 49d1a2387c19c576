import { Globe } from "lucide-react";
import { useEffect, useState } from "react";
import { isBotWorkspaceAppUrl } from "#bots/apps/app-address.ts";
import { getPhoneBridge } from "#platform/phone/phone-bridge.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { useBrowserAgent } from "../../kit/hooks/use-browser-agent.ts";
import { useHostLost } from "../../kit/hooks/use-host-lost.ts";
import { EmptyState } from "../../kit/layout/EmptyState.tsx";
import { HostLostNote } from "../../kit/layout/HostLostNote.tsx";
import { Browser } from "./Browser.tsx";

const noHost = "Web pages open only where the studio runs with its host, and this installation has none.";

/** A browser for the dock: its pages live in the host, or in the phone app. */
export function BrowserPanel({ isShown }: { isShown: boolean }) {
  const [status, setStatus] = useState<{ available: boolean; hint: string } | null>(null);
  const isHostLost = useHostLost();
  // They need no Chromium.
  const hasApps = useBrowserAgent(({ tabs }) => tabs.some(({ url }) => isBotWorkspaceAppUrl(url)));
  useEffect(() => {
    if (status || isHostLost) return;
    // The phone app has a browser of its own.
    const isPhoneApp = getPhoneBridge()?.syncDockedBrowser !== undefined;
    const asked = isPhoneApp ? undefined : getShellBridge()?.dockedViewStatus?.();
    const answered = asked ?? Promise.resolve({ available: isPhoneApp, hint: noHost });
    // A host that is lost before it answers is asked again when it is back.
    answered.then(setStatus, () => {});
  }, [status, isHostLost]);

  if (!status) return <HostLostNote />;
  if (!status.available && !hasApps) return <EmptyState icon={Globe}>{status.hint}</EmptyState>;
  return <Browser isShown={isShown} noWebPages={status.available ? "" : status.hint} />;
}
