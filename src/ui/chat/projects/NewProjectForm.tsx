/*
 * Renders one form for two ways to a project and carries its submit through to the chat. On
 * submit, create compares a new name with the projects there are, has the hub make the project or
 * open the folder, and then lets turnTo switch the workspace before onCreated gets the notice. One
 * error state serves both kinds and is shown at whichever field is on screen. A name whose project
 * has lost its folder needs two submits, and lostId carries the first one over to the second.
 */
import { useState } from "react";
import { cofounderBot, defaultStudioBotId } from "#bots/catalogue/official-bot-catalogue.ts";
import { nameToken } from "#common/text/name-token.ts";
import { withoutQuotes } from "#common/text/without-quotes.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { chatsOfProject } from "#projects/chats/project-of-chat.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { companyNameOf, type ProjectRecord } from "#projects/hub/project-records.ts";
import { botOnScreen } from "#turn/sessions/bot-on-screen.ts";
import { startNewChatSession } from "#turn/sessions/start-new-chat-session.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Field } from "../../kit/fields/Field.tsx";
import { Form } from "../../kit/fields/Form.tsx";
import { SegmentedControl } from "../../kit/fields/SegmentedControl.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import { FolderChoice } from "./FolderChoice.tsx";

/**
 * Fills the address field at first, and stands in again when the owner submits it empty.
 */
const usualAddress = "http://localhost:3000";

interface NewProjectFormProps {
  /** With what the owner is told of it. */
  onCreated: (notice: string) => void;
  /** Missing where there is nothing to go back to. */
  onCancel?: (() => void) | undefined;
}

/** Makes a project with a folder of its own, or takes one that the owner has. */
export function NewProjectForm({ onCreated, onCancel }: NewProjectFormProps) {
  const [kind, setKind] = useState<"new" | "folder">("new");
  const [name, setName] = useState("");
  const [description, setDescription] = useState("");
  const [address, setAddress] = useState(usualAddress);
  // Written by the text field and by FolderChoice alike, so the last of the two counts.
  const [folder, setFolder] = useState("");
  const [error, setError] = useState("");
  /** Its folder is gone, and he has read so. */
  const [lostId, setLostId] = useState("");
  const isNew = kind === "new";

  async function create() {
    if (!(isNew ? name : folder).trim()) return;
    // A new project's company is called as it is itself. The "Website" of another company shares nothing with it.
    const known = isNew && projectHub.getState().projects.find((project) => [project.name, companyNameOf(project)].every((taken) => nameToken(taken) === nameToken(name)));
    // A project is known only if both its own name and its company's name match the typed one;
    // where a folder is opened, known is false and both checks are passed over. On the first
    // submit for a lost folder the id is kept and the owner is told. On the second, known.id
    // equals lostId, so neither check stops it, and the id goes to the hub as insteadOf. A name
    // that matches yet another project is checked from the start.
    if (known && known.id !== lostId && (await projectHub.isFolderGone(known))) {
      setLostId(known.id);
      return setError(`The folder of your project “${known.name}” isn't there any more. If you have deleted it, press the button once more: it begins anew, and keeps its chats and sign-ins. If you have moved it, open it as “A folder I have”.`);
    }
    // Reached when the known project's folder is still there, so pressing the button again gives
    // the same answer until the name changes.
    if (known && known.id !== lostId) return setError(`You have a project “${known.name}” already, and another one of that name would share its sign-ins. Add the company to the name.`);
    setError("");
    // Both calls answer in the same shape, with ok and then either the project or an error, so all
    // that follows is shared.
    const made = isNew
      ? await projectHub.createNewProject({ name: name.trim(), description: description.trim(), targetUrl: address.trim() || usualAddress, insteadOf: known ? known.id : undefined })
      // Many file managers copy a path with them.
      : await projectHub.openProjectFolder(withoutQuotes(folder));
    // Returns before the fields are cleared, so the owner can correct what he typed and send it
    // again.
    if (!made.ok) return setError(made.error || "Could not create project");
    // Comes before onCreated, because ProjectsScreen closes its dialog there and the project's
    // chat should be the one behind it.
    turnTo(made.project);
    // The address stays: his next app may answer there too.
    for (const clear of [setName, setDescription, setFolder]) clear("");
    onCreated(isNew
      ? `Created project "${made.project.name}" with MASTER_PLAN.md, ARCHITECTURE.md, PROJECT_TRUTH.md, STATE.md, and its own Dedicated Chat ID!`
      : `Opened "${made.project.name}". The chat now works in its folder.`);
  }

  return (
    <Form onSubmit={create} className="flex flex-col gap-4 rounded-control border border-line bg-raised p-4">
      {getShellBridge()?.projectsOpenFolder && (
        <SegmentedControl
          label="Kind of project"
          options={[{ value: "new", label: "New project" }, { value: "folder", label: "A folder I have" }]}
          value={kind}
          onChange={setKind}
        />
      )}
      {isNew ? (
        <>
          <Field label="Name" error={error}>
            <TextInput value={name} onChange={setName} />
          </Field>
          <Field label="What it is for">
            <TextInput value={description} onChange={setDescription} />
          </Field>
          <Field label="Address of its app" hint="Where the app answers on this computer while it is being built.">
            <TextInput inputMode="url" value={address} onChange={setAddress} />
          </Field>
        </>
      ) : (
        <>
          <Field label="Folder" hint="Choose it below, or paste its whole path. Nothing in it changes until you ask for something." error={error}>
            <TextInput spellCheck={false} placeholder="~/work/tea-shop" value={folder} onChange={setFolder} />
          </Field>
          <FolderChoice onChoose={setFolder} />
        </>
      )}
      <div className="flex justify-end gap-2">
        {onCancel && <Button onClick={onCancel}>Cancel</Button>}
        <Button type="submit" kind="primary">{isNew ? "Create project" : "Open folder"}</Button>
      </div>
    </Form>
  );
}

/**
 * Brings a project on screen. A chat is started only if the project has none, so opening a folder
 * that is a project with chats already doesn't add an empty one.
 */
function turnTo(project: ProjectRecord): void {
  const { id, name, path, targetUrl } = project;
  // Another bot on screen may be there for another company's work alone.
  const assistantId = botOnScreen()?.id === cofounderBot.id ? cofounderBot.id : defaultStudioBotId;
  // Reads both stores at this moment and not from a render, since the hub has only just finished
  // making or opening the project.
  const hasChats = chatsOfProject(id, projectHub.getState().projects, chatStore.getState().sessions).length > 0;
  const chat = hasChats ? undefined : startNewChatSession(assistantId, project);
  // Spreading an undefined chat adds nothing, so the event carries a sessionId only when a chat
  // was started here.
  sendWindowEvent("daravor-switch-company-workspace", {
    projectId: id, companyName: companyNameOf(project), projectName: name, projectPath: path, targetUrl, ...(chat && { sessionId: chat.id }),
  });
}
