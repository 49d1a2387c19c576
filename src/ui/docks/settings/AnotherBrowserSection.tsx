/*
 * Asks the shell for an address on a button press and shows it with a copy button.
 */
import { useState } from "react";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { CopyButton } from "../../kit/controls/CopyButton.tsx";
import { SettingsSection } from "./SettingsSection.tsx";

/** The studio opens in no browser that the owner hasn't let in. */
export function AnotherBrowserSection() {
  // Kept only in this component, so it is gone once the section unmounts.
  const [address, setAddress] = useState("");
  // Without a shell that offers invites, the whole section stays away.
  const invite = getShellBridge()?.windowInvite;
  // A failed invite changes nothing: an address already shown stays, and so does the button's
  // label.
  return invite && (
    <SettingsSection title="Another browser" hint="The studio opens in other browsers of this computer, too. Each needs an address of its own, which works once.">
      {address && (
        <div className="flex items-center gap-1">
          <code className="min-w-0 truncate font-mono text-code">{address}</code>
          <CopyButton label="Copy the address" getText={() => address} />
        </div>
      )}
      <Button className="self-start" onClick={() => invite().then(setAddress, () => {})}>{address ? "Another address" : "Show an address"}</Button>
    </SettingsSection>
  );
}
