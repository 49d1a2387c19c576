/*
 * Turns a name and a description into one call to the bot manager, which serves for making and for
 * teaching. Which of the two it is follows from the name alone: as the owner types, it is compared
 * with the bots he has, and a match changes the hint, the button and the fields that are sent. The
 * finished bot and a status text go to onMade.
 */
import { useState } from "react";
import { botManager } from "#bots/manager/bot-manager.ts";
import { findNamesake, type BotRecord } from "#bots/manager/bot-records.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Checkbox } from "../../kit/fields/Checkbox.tsx";
import { Field } from "../../kit/fields/Field.tsx";
import { Form } from "../../kit/fields/Form.tsx";
import { TextArea } from "../../kit/fields/TextArea.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";

/** Makes a bot from a name and a sentence, or teaches the one of that name more. */
export function NewBotForm({ onMade }: { onMade: (bot: BotRecord, status: string) => void }) {
  const [name, setName] = useState("");
  const [description, setDescription] = useState("");
  const [allowSystemExecution, setAllowSystemExecution] = useState(false);
  // The selector reads the typed name, so the match follows both the field and the manager's list
  // of bots.
  const known = useServiceState(botManager, ({ bots }) => findNamesake(bots, name));

  async function make() {
    if (!name.trim()) return;
    // A known bot keeps its stored spelling, and an unticked box sends no permission for it, so
    // that teaching doesn't withdraw one. A new bot gets the box's value either way. With the name
    // "Invoice clerk" and no description, its short description is "Self-programmed specialist bot
    // for Invoice clerk" and its one feature "Custom AI Workflow".
    const bot = await botManager.programOrUpgradeBot({
      name: known?.name ?? name,
      systemPrompt: description,
      pinnedToSidebar: true,
      ...(known
        // What isn't written here stays as it is.
        ? { newFeatures: [description], ...(allowSystemExecution && { allowSystemExecution }) }
        : {
          shortDescription: description || `Self-programmed specialist bot for ${name}`,
          newFeatures: [description || "Custom AI Workflow"],
          allowSystemExecution,
        }),
    });
    // Clearing comes after the await, so a rejected call leaves the text in the fields. The status
    // below still uses the match from the time of submitting, which the cleared name doesn't
    // change.
    setName("");
    setDescription("");
    onMade(bot, known ? `"${bot.name}" has learned it.` : `Programmed & pinned ${bot.icon} "${bot.name}" to your Left Sidebar!`);
  }

  return (
    <Form onSubmit={make} className="flex flex-col gap-4">
      <Field label="Name" hint={known && "You have a bot of this name. It keeps what it can do, and learns this too."}>
        <TextInput value={name} onChange={setName} placeholder="Invoice clerk" />
      </Field>
      <Field label="What does it do?" hint="As you would tell a new colleague."><TextArea value={description} onChange={setDescription} /></Field>
      <Checkbox label="It may run programs and sign in by itself" isChecked={allowSystemExecution} onChange={setAllowSystemExecution} />
      <Button type="submit" kind="primary" disabled={!name.trim() || (known && !description.trim())} className="w-fit">{known ? "Teach it" : "Make the bot"}</Button>
    </Form>
  );
}
