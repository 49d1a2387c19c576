import { useState } from "react";
import { botManager } from "#bots/manager/bot-manager.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Checkbox } from "../../kit/fields/Checkbox.tsx";
import { Field } from "../../kit/fields/Field.tsx";
import { Form } from "../../kit/fields/Form.tsx";
import { TextArea } from "../../kit/fields/TextArea.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";

/** Makes a bot from a name and a sentence. */
export function NewBotForm({ onMade }: { onMade: (status: string) => void }) {
  const [name, setName] = useState("");
  const [description, setDescription] = useState("");
  const [allowSystemExecution, setAllowSystemExecution] = useState(false);

  async function make() {
    if (!name.trim()) return;
    const bot = await botManager.programOrUpgradeBot({
      name,
      shortDescription: description || `Self-programmed specialist bot for ${name}`,
      systemPrompt: description,
      newFeatures: [description || "Custom AI Workflow"],
      pinnedToSidebar: true,
      allowSystemExecution,
    });
    setName("");
    setDescription("");
    onMade(`Programmed & pinned ${bot.icon} "${bot.name}" to your Left Sidebar!`);
  }

  return (
    <Form onSubmit={make} className="flex flex-col gap-4">
      <Field label="Name"><TextInput value={name} onChange={setName} placeholder="Invoice clerk" /></Field>
      <Field label="What does it do?" hint="As you would tell a new colleague."><TextArea value={description} onChange={setDescription} /></Field>
      <Checkbox label="It may use programs and the browser" isChecked={allowSystemExecution} onChange={setAllowSystemExecution} />
      <Button type="submit" kind="primary" disabled={!name.trim()} className="w-fit">Make the bot</Button>
    </Form>
  );
}
