/*
 * Offers a project's chats in a menu, with a dialog for a new topic as its last entry. Both ways
 * meet in open, which makes room on screen and passes a key to openProjectThread: the id of a
 * thread there is, or the name just typed for a new one.
 */
import { useState } from "react";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import { openProjectThread } from "#turn/sessions/open-project-thread.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { Field } from "../../kit/fields/Field.tsx";
import { TextInput } from "../../kit/fields/TextInput.tsx";
import { DialogForm, FormDialog } from "../../kit/overlays/FormDialog.tsx";
import { Menu } from "../../kit/overlays/Menu.tsx";

/** The chats in which the owner talks about the parts of a project. */
export function ProjectThreads({ project, onOpen }: { project: ProjectRecord; onOpen: () => void }) {
  const [isNaming, setIsNaming] = useState(false);

  // Closes the naming dialog and calls onOpen first, which in ProjectsScreen closes the whole
  // dialog. The thread is opened without waiting for it.
  function open(key: string) {
    setIsNaming(false);
    onOpen();
    void openProjectThread(project, key);
  }

  return (
    <>
      <Menu
        trigger={<Button>Chats</Button>}
        entries={[
          ...project.workspaceState.threads.map(({ id, title }) => ({ label: title, onSelect: () => open(id) })),
          "line",
          { label: "New topic…", onSelect: () => setIsNaming(true) },
        ]}
      />
      <FormDialog isOpen={isNaming} onClose={() => setIsNaming(false)} title="A chat of its own" submitLabel="Open">
        <NewTopic onNamed={open} />
      </FormDialog>
    </>
  );
}

/**
 * A name of spaces alone is not passed on, and the dialog stays as it is. " Pricing " is passed on
 * as "Pricing".
 */
function NewTopic({ onNamed }: { onNamed: (name: string) => void }) {
  const [name, setName] = useState("");
  return (
    <DialogForm onSubmit={() => name.trim() && onNamed(name.trim())}>
      <Field label="Topic">
        <TextInput value={name} onChange={setName} placeholder="Pricing" />
      </Field>
    </DialogForm>
  );
}
