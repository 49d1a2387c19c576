/*
 * Puts the form for a new project, a line of notice and one of two project lists into a dialog.
 * The projects come from the hub, and isDone puts each of them into exactly one list. Which list
 * shows, whether the form is open and what the notice says is kept here. Creating, opening and
 * resuming close the dialog, as they lead to a chat; reopening and exporting leave it open and
 * report in the notice.
 */
import { FolderPlus, FolderCheck } from "lucide-react";
import { useState } from "react";
import type { ListedChat } from "#conversation/session/chat-types.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { SegmentedControl } from "../../kit/fields/SegmentedControl.tsx";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { EmptyState } from "../../kit/layout/EmptyState.tsx";
import { Dialog } from "../../kit/overlays/Dialog.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { NewProjectForm } from "./NewProjectForm.tsx";
import { CompletedProject, UnfinishedProject, type ResumeProject } from "./ProjectCards.tsx";

interface ProjectsScreenProps {
  /**
   * Needed only for the backup, which gets them along with the project's id.
   */
  sessions: readonly ListedChat[];
  onClose: () => void;
  onResume: ResumeProject;
}

/** Where the owner begins a project, goes on with one, and looks after those that are done. */
export function ProjectsScreen({ sessions, onClose, onResume }: ProjectsScreenProps) {
  const { projects } = useServiceState(projectHub);
  // Another chat may have sent a task to one that was done.
  const isDone = ({ status, queuedTasks }: ProjectRecord) => status === "completed" && queuedTasks.length === 0;
  // A completed project with one queued task is listed as active, so that its task can be seen and
  // started. Once the queue is empty it comes back here, if its status is still "completed".
  const completed = projects.filter(isDone);
  const unfinished = projects.filter((project) => !isDone(project));
  const [list, setList] = useState<"unfinished" | "completed">("unfinished");
  // Counts only when the dialog is first drawn. With no projects the form is open at once, and
  // neither the list switch nor Cancel is shown, since there is nothing to go back to.
  const [isFormOpen, setIsFormOpen] = useState(projects.length === 0);
  const [notice, setNotice] = useState("");

  // Clears the notice, so that word of an earlier export or reopening doesn't stand below a fresh
  // form.
  function openForm() {
    setNotice("");
    setIsFormOpen(true);
  }

  // Runs after the hub has been told of the new status, and turns to the active list, as the card
  // leaves the completed one.
  function showReopened(text: string) {
    setIsFormOpen(false);
    setList("unfinished");
    setNotice(text);
  }

  // The form is hidden and not taken out, so what the owner has typed is still there when he
  // cancels and opens it again.
  return (
    <Dialog isOpen onClose={onClose} title="Projects" size="wide">
      <div className="flex min-h-64 flex-col gap-4">
        <div hidden={projects.length === 0} className="flex flex-wrap items-center justify-between gap-2">
          <SegmentedControl
            label="Which projects"
            options={[{ value: "unfinished", label: `Active (${unfinished.length})` }, { value: "completed", label: `Completed (${completed.length})` }]}
            value={list}
            onChange={setList}
          />
          {!isFormOpen && <Button kind="primary" icon={FolderPlus} onClick={openForm}>New project</Button>}
        </div>
        <div hidden={!isFormOpen}>
          <NewProjectForm
            // Its chat is on screen now.
            onCreated={(text) => {
              // The notice line would vanish along with the dialog, so this message goes into a
              // toast.
              onClose();
              showToast(text, { tone: "done" });
            }}
            onCancel={projects.length > 0 ? () => setIsFormOpen(false) : undefined}
          />
        </div>
        {/* In sight also for who has pressed a button far down the list. */}
        <output className="sticky top-0 z-1 -my-2 bg-raised py-2 text-soft empty:hidden">{notice}</output>
        {list === "unfinished" && unfinished.map((project) => (
          <UnfinishedProject
            key={project.id}
            project={project}
            onOpenChat={onClose}
            onResume={(...resumed) => {
              // Closes the dialog before the prompt is handed on, so that the chat is in view when
              // the work begins.
              onClose();
              onResume(...resumed);
            }}
          />
        ))}
        {list === "unfinished" && unfinished.length === 0 && !isFormOpen && <EmptyState icon={FolderPlus}>No project is under way.</EmptyState>}
        {list === "completed" && completed.length === 0 && <EmptyState icon={FolderCheck}>A project moves here when its last step is done.</EmptyState>}
        {list === "completed" && completed.map((project) => (
          <CompletedProject
            key={project.id}
            project={project}
            onReopened={() => showReopened(`Reopened "${project.name}" for updates and moved it to Active Projects!`)}
            onExport={async () => setNotice((await projectHub.exportProjectBackup(project.id, sessions)).message)}
          />
        ))}
      </div>
    </Dialog>
  );
}
