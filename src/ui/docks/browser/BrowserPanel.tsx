import { Globe } from "lucide-react";
import { useEffect, useState } from "react";
import { getPhoneBridge } from "#platform/phone/phone-bridge.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { EmptyState } from "../../kit/layout/EmptyState.tsx";
import { Browser } from "./Browser.tsx";

const noHost = "Web pages open only where the studio runs with its host, and this installation has none.";
const silentHost = "The studio's host does not answer. Reload this page to try again.";

/** A browser for the dock: its pages live in the host, or in the phone app. */
export function BrowserPanel({ isShown }: { isShown: boolean }) {
  const [status, setStatus] = useState<{ available: boolean; hint: string } | null>(null);
  useEffect(() => {
    // The phone app has a browser of its own.
    const isPhoneApp = getPhoneBridge()?.syncDockedBrowser !== undefined;
    const asked = isPhoneApp ? undefined : getShellBridge()?.dockedViewStatus?.();
    const answered = asked ?? Promise.resolve({ available: isPhoneApp, hint: noHost });
    answered.then(setStatus, () => setStatus({ available: false, hint: silentHost }));
  }, []);

  if (!status) return null;
  return status.available ? <Browser isShown={isShown} /> : <EmptyState icon={Globe}>{status.hint}</EmptyState>;
}
