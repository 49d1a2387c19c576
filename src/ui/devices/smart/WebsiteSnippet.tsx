/*
 * Shows the code that puts the assistant on the owner's website, with the name visitors read. The
 * snippet comes from smartDeviceHub and is made anew at each render, so it follows the typing. It
 * is shown only while the hub has a tunnel url; otherwise a text says what is lacking.
 */
import { useState } from "react";
import { smartDeviceHub } from "#devices/smart/smart-device-hub.ts";
import { CopyButton } from "../../kit/controls/CopyButton.tsx";
import { Field } from "../../kit/fields/Field.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Fold } from "../../kit/layout/Fold.tsx";

/** For the owner's website: his visitors ask the assistant. They reach it only where a tunnel leads here. */
export function WebsiteSnippet() {
  const tunnelUrl = useServiceState(smartDeviceHub, (state) => state.tunnelUrl);
  const [ownerName, setOwnerName] = useState("Reception Desk");
  // A name of nothing but spaces is trimmed to "" and passed as undefined, so the snippet is never
  // asked for with a blank name.
  const snippet = smartDeviceHub.generateWebsiteEmbedSnippet({ ownerName: ownerName.trim() || undefined });
  return (
    <Fold label="The assistant on your website">
      {tunnelUrl ? (
        <>
          <Field label="Name that visitors read"><TextInput value={ownerName} onChange={setOwnerName} /></Field>
          <div className="flex items-start gap-2">
            <pre className="max-h-48 min-w-0 flex-1 overflow-auto rounded-control border border-line p-2.5 font-mono text-label whitespace-pre-wrap wrap-anywhere">{snippet}</pre>
            <CopyButton getText={() => snippet} label="Copy the snippet" />
          </div>
        </>
      ) : (
        <p className="text-soft">Not connected: your visitors can't reach this computer. Once a tunnel leads to its door, the snippet for your website stands here.</p>
      )}
    </Fold>
  );
}
