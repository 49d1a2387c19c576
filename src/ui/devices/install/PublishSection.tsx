/*
 * Offers a form that publishes the running build as a GitHub release, with a tag and notes.
 * Submitting hands both to deviceFleetManager, and the message that comes back stands below the
 * form.
 */
import { useState } from "react";
import { resolveAppVersion } from "#devices/fleet/app-version.ts";
import { deviceFleetManager } from "#devices/fleet/device-fleet-manager.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { SettingsSection } from "../../docks/settings/SettingsSection.tsx";
import { Button } from "../../kit/controls/Button.tsx";
import { Field } from "../../kit/fields/Field.tsx";
import { Form } from "../../kit/fields/Form.tsx";
import { TextArea } from "../../kit/fields/TextArea.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";

/** Only on the maker's own computer. */
export function PublishSection() {
  // The function form works the tag out at the first render only, so later renders don't overwrite
  // what was typed. Version 1.2.3 gives "v1.2.3".
  const [tag, setTag] = useState(() => `v${resolveAppVersion()}`);
  const [notes, setNotes] = useState("");
  const [answer, setAnswer] = useState("");
  // Stands after the hooks, since React needs the same hooks in the same order at each render.
  if (!getShellBridge()?.fleetPublishGithubRelease) return null;

  async function publish() {
    // Success and failure take the same way: the message is shown whatever the outcome was.
    setAnswer((await deviceFleetManager.publishBuildToGitHub(tag, notes)).message);
  }

  return (
    <SettingsSection title="Publish this version" hint="Everybody who has the studio gets it from there.">
      <Form onSubmit={publish} className="flex flex-col items-start gap-3">
        <Field label="Tag"><TextInput value={tag} onChange={setTag} /></Field>
        <Field label="What is new"><TextArea value={notes} onChange={setNotes} /></Field>
        <Button type="submit" disabled={!tag.trim()}>Publish</Button>
      </Form>
      {answer && <output className="wrap-anywhere text-soft">{answer}</output>}
    </SettingsSection>
  );
}
