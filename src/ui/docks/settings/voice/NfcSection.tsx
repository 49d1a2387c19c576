/*
 * Shows the NFC tags that are bound to bots, and a button that starts listening for them. The
 * button hands over to scanNfcTags, which reports back through the shared nfcStatus, so the text
 * under the button changes without any state held here.
 */
import { Nfc } from "lucide-react";
import { botManager } from "#bots/manager/bot-manager.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { SettingsSection } from "../SettingsSection.tsx";
import { canReadTags, nfcStatus, scanNfcTags } from "./nfc-scan.ts";

/** Lets a tag that the owner taps with his phone bring a bot. */
export function NfcSection() {
  const bindings = useServiceState(botManager, ({ nfcBindings }) => nfcBindings);
  const status = useServiceState(nfcStatus);
  // Without a tag reader in the browser the whole section is left out. The hooks stand above this
  // return, as React wants them called on every render.
  if (!canReadTags) return null;
  return (
    <SettingsSection title="Tags" hint="Tap one with this phone, and the studio turns to its bot and game.">
      <Button icon={Nfc} className="self-start" onClick={() => void scanNfcTags()}>Listen for tags</Button>
      {status && <output>{status}</output>}
      <ul className="text-soft">{bindings.map(({ id, label }) => <li key={id}>{label}</li>)}</ul>
    </SettingsSection>
  );
}
