/*
 * Offers to install the studio as an app, as a bare button or as a settings section around it.
 * Both read the same browser offer through useInstallOffer and show nothing without one.
 */
import { Download } from "lucide-react";
import { useEffect, useState } from "react";
import type { InstallOffer } from "#platform/windows/install-offer.ts";
import { SettingsSection } from "../../docks/settings/SettingsSection.tsx";
import { Button } from "../../kit/controls/Button.tsx";

/** Null while the browser offers nothing: the studio is installed already, or can't be from this address. */
function useInstallOffer(): InstallOffer | null {
  const [offer, setOffer] = useState(window.__vyraDeferredPwaPrompt ?? null);
  useEffect(() => {
    // The events are only a signal: the offer itself is read from the window again each time.
    const read = () => setOffer(window.__vyraDeferredPwaPrompt ?? null);
    const news = ["beforeinstallprompt", "appinstalled"];
    news.forEach((name) => addEventListener(name, read));
    // Removing works because these are the very function and names that were added.
    return () => news.forEach((name) => removeEventListener(name, read));
  }, []);
  return offer;
}

export function InstallAppButton() {
  const offer = useInstallOffer();
  // A prompt that fails is ignored, so it leaves no unhandled rejection.
  return offer && <Button icon={Download} className="self-start" onClick={() => void offer.prompt().catch(() => {})}>Install as an app</Button>;
}

export function InstallAppSection() {
  const isOffered = useInstallOffer() !== null;
  return isOffered && (
    <SettingsSection title="The studio as an app" hint="It opens in a window of its own, from where your other programs are.">
      <InstallAppButton />
    </SettingsSection>
  );
}
