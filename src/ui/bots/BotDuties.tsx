/*
 * Lets the owner edit texts about a bot in a dialog and saves what he changed. The texts are read
 * from the bot once, when the dialog opens, and edited as a draft. On each render, correctionOf
 * gets those first texts, the draft and the bot's texts as they are now, and its result alone goes
 * to botManager.correctBot.
 */
import { useState } from "react";
import { correctionOf, dutiesOf, type BotDuties as Duties } from "#bots/manager/bot-duties.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import type { BotRecord } from "#bots/manager/bot-records.ts";
import { Button } from "../kit/controls/Button.tsx";
import { Field } from "../kit/fields/Field.tsx";
import { TextArea } from "../kit/fields/TextArea.tsx";
import { Dialog } from "../kit/overlays/Dialog.tsx";

const fields: readonly { name: keyof Duties; label: string; hint?: string; rows: number }[] = [
  { name: "prompt", label: "What it was told", rows: 4 },
  { name: "features", label: "What else it does", hint: "One thing a line.", rows: 2 },
  { name: "routine", label: "Its checklist", hint: "One step a line. It goes through them each time that you want its usual work.", rows: 3 },
  { name: "rules", label: "How it checks its work", rows: 2 },
  { name: "notes", label: "What it has noted", rows: 3 },
];

/** What the owner and his models have told a bot to do, for him to read and correct. */
export function BotDuties({ bot, onClose }: { bot: BotRecord; onClose: () => void }) {
  // Kept without a setter: should the bot change while the dialog is open, correctionOf still gets
  // the texts that the owner started from.
  const [before] = useState(() => dutiesOf(bot));
  const [duties, setDuties] = useState(before);
  // As long as this has no key, Save is disabled.
  const changed = correctionOf(before, duties, dutiesOf(bot));
  // For a sealed bot, the field with its notes is left out below.
  const isSealed = bot.sealedDaravorBase64 !== undefined;

  // Save closes the dialog only once correctBot has resolved; if that rejects, the dialog stays
  // open with the draft.
  return (
    <Dialog
      isOpen
      onClose={onClose}
      title={`What ${bot.name} does`}
      size="wide"
      buttons={(
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button kind="primary" disabled={Object.keys(changed).length === 0} onClick={() => botManager.correctBot(bot.id, changed).then(onClose)}>Save</Button>
        </>
      )}
    >
      <div className="flex flex-col gap-4">
        {isSealed && <p className="text-soft">What its maker has told it stays sealed. This comes on top.</p>}
        {fields.filter(({ name }) => !(isSealed && name === "notes")).map(({ name, label, hint, rows }) => (
          <Field key={name} label={label} hint={hint}>
            <TextArea rows={rows} value={duties[name]} onChange={(text) => setDuties((current) => ({ ...current, [name]: text }))} />
          </Field>
        ))}
      </div>
    </Dialog>
  );
}
