/*
 * Asks for a public name and a declaration of rights, then hands the bot to the manager for
 * publishing. The dialog closes with the result's message on success and stays open with it as an
 * error otherwise. Cancelling aborts the request's signal and closes without a message, so the
 * caller can tell the two endings apart.
 */
import { useState } from "react";
import { botManager } from "#bots/manager/bot-manager.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { loadSettings } from "#settings/settings-store.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Checkbox } from "../../kit/fields/Checkbox.tsx";
import { Field } from "../../kit/fields/Field.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import { Dialog } from "../../kit/overlays/Dialog.tsx";

/** Offers one of the owner's bots to everybody. */
export function PublishDialog({ bot, onClose }: { bot: BotRecord; onClose: (status?: string) => void }) {
  const [handle, setHandle] = useState(bot.authorHandle ?? "");
  const [ipRightsAssigned, setRights] = useState(false);
  const [error, setError] = useState("");
  // Created once by the lazy initialiser and kept over renders, so that close aborts the same
  // controller whose signal publish has passed on. An aborted one can't be used again, which is
  // fine as closing ends the dialog.
  const [stopping] = useState(() => new AbortController());

  function close() {
    stopping.abort();
    onClose();
  }

  async function publish() {
    // Read at the click and not while rendering. Without that provider in the settings the key is
    // undefined, and the call is made all the same.
    const key = loadSettings().providers.gemini_byok?.apiKey;
    // A name of nothing but spaces is sent as undefined, not as an empty name. The button stays
    // disabled until the rights are ticked.
    const result = await botManager.publishBotToCloudMarket(bot, key, handle.trim() || undefined, { ipRightsAssigned, signal: stopping.signal });
    if (result.ok) onClose(result.message);
    else setError(result.message);
  }

  return (
    <Dialog
      isOpen
      onClose={close}
      title={`Offer ${bot.name} to others`}
      buttons={(
        <>
          <Button onClick={close}>Cancel</Button>
          <Button kind="primary" disabled={!ipRightsAssigned} onClick={publish}>Offer it</Button>
        </>
      )}
    >
      <div className="flex flex-col gap-4">
        <p className="text-soft">Its name, description, prompt and features become public once they have been looked through. Keys and passwords in them are taken out. Its notes, face and voice stay here.</p>
        <Field label="Your name in the market" error={error}><TextInput value={handle} onChange={setHandle} placeholder="community_builder" /></Field>
        <Checkbox label="The bot is my own work, and others may use it" isChecked={ipRightsAssigned} onChange={setRights} />
      </div>
    </Dialog>
  );
}
