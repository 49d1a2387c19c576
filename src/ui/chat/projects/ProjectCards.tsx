/*
 * Draws one card for each project, unfinished or completed, and turns its buttons into calls to
 * the project hub. The cards hold no state of their own: they draw the record they are given and
 * leave changes to the hub. Resume brings the master plan up to date, builds a prompt from the
 * fresh record and passes it to onResume, while a waiting task goes to onResume with its own
 * words. Each waiting task also follows the turn state and the chat store, so that it can't be
 * started or removed while it is under way.
 */
import { X } from "lucide-react";
import { isUsualStep } from "#common/projects/new-project-record.ts";
import { chatStore, findSession } from "#conversation/session/chat-store.ts";
import { projectOfChat } from "#projects/chats/project-of-chat.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { companyBeside, type ProjectRecord, type ProjectStatus } from "#projects/hub/project-records.ts";
import { getRunningTurn } from "#turn/turn-slot.ts";
import { turnState } from "#turn/turn-state.ts";
import { chooseProject } from "../../frame/choose-project.ts";
import { Button } from "../../kit/controls/Button.tsx";
import { IconButton } from "../../kit/controls/IconButton.tsx";
import { dayAndClock } from "../../kit/dates.ts";
import { useServiceState } from "../../kit/hooks/use-service-state.ts";
import { Card } from "../../kit/layout/Card.tsx";
import { showToast } from "../../kit/overlays/show-toast.ts";
import { Pill } from "../../kit/signs/Pill.tsx";
import type { Tone } from "../../kit/tone.ts";
import { AddReferences, References } from "./ProjectReferences.tsx";
import { ProjectThreads } from "./ProjectThreads.tsx";
import { isWorkedOff, nextStepOf, resumePrompt } from "./resume-prompt.ts";

/**
 * The type asks for an entry for each status but "completed", so a status added to ProjectStatus
 * doesn't compile until it has a label and tone here.
 */
const statuses: Record<Exclude<ProjectStatus, "completed">, readonly [label: string, tone: Tone]> = {
  in_progress: ["in progress", "neutral"],
  waiting_zerudoravoz: ["with the coding program", "running"],
  needs_input: ["needs you", "waiting"],
  draft: ["draft", "neutral"],
  discovery: ["being planned", "neutral"],
  paused: ["paused", "neutral"],
};

/**
 * The prompt may be long and generated, with ownersWords as the short form of it: Resume passes a
 * whole resumePrompt beside one sentence, a waiting task passes the same text for both.
 */
export type ResumeProject = (project: ProjectRecord, prompt: string, ownersWords: string) => void;

interface UnfinishedProjectProps {
  project: ProjectRecord;
  onResume: ResumeProject;
  /** One of its chats is about to open. */
  onOpenChat: () => void;
}

export function UnfinishedProject({ project, onResume, onOpenChat }: UnfinishedProjectProps) {
  const { name, path, status, checklist, blockerNote, queuedTasks } = project;
  // A completed project gets this card when another chat has queued a task for it, and is then
  // labelled as in progress.
  const [label, tone] = statuses[status === "completed" ? "in_progress" : status];
  // Undefined when every step is done or the list is empty. The card leaves out its "Next" line
  // then, and also when the step is one that projects begin with.
  const next = nextStepOf(project);

  // The new status is awaited, so the hub has dealt with it before onResume hands the prompt on.
  async function resume(prompt: string, ownersWords = prompt) {
    // He has taken it up: it waits for him no longer, and is no mere idea.
    if (["needs_input", "draft", "discovery", "paused"].includes(status)) await projectHub.setProjectStatus(project.id, "in_progress");
    onResume(project, prompt, ownersWords);
  }

  async function goOn() {
    // He may have changed the milestones in the master plan.
    await projectHub.followMasterPlan(project.id);
    // The project prop is still the record of the last render, without the milestones that
    // followMasterPlan may just have changed, so the record is fetched again. The prop serves only
    // if the hub no longer finds the id.
    await resume(resumePrompt(projectHub.findProject(project.id) ?? project), "Go on with the next task of the project.");
  }

  /** To go back to it, without a task that begins at once. */
  function open() {
    onOpenChat();
    chooseProject(project);
  }

  return (
    <Card
      title={name}
      tone={tone}
      aside={<Pill tone={tone}>{label}</Pill>}
      buttons={
        <>
          <AddReferences project={project} />
          <ProjectThreads project={project} onOpen={onOpenChat} />
          <Button onClick={open}>Open</Button>
          {isWorkedOff(project) && <Button onClick={() => projectHub.setProjectStatus(project.id, "completed")}>Mark as completed</Button>}
          <Button onClick={goOn}>Resume</Button>
        </>
      }
    >
      <p className="truncate" title={path}>{[companyBeside(project), path].filter(Boolean).join(" · ")}</p>
      {status === "needs_input" && blockerNote && <p className="mt-1 text-strong">{blockerNote}</p>}
      {next && !isUsualStep(next.step) && (
        <p className="mt-1">
          Next: <span className="text-strong">{next.step}</span> ({countDone(project)} of {checklist.length} done)
        </p>
      )}
      {queuedTasks.length > 0 && (
        <ul aria-label="Tasks that wait" className="mt-2 flex flex-col gap-1">
          {queuedTasks.map((task, index) => <WaitingTask key={`${index} ${task}`} projectId={project.id} task={task} onStart={() => resume(task)} />)}
        </ul>
      )}
      <References project={project} />
    </Card>
  );
}

interface WaitingTaskProps {
  projectId: string;
  task: string;
  onStart: () => Promise<void>;
}

/**
 * A queued task has no id, so it is recognised by its text together with its project.
 */
function WaitingTask({ projectId, task, onStart }: WaitingTaskProps) {
  // Another project may have a task of the same words.
  const isHere = (sessionId: string) => {
    // A chat that can't be found counts as not belonging here, so the task keeps its buttons.
    const chat = findSession(sessionId);
    return chat !== undefined && projectOfChat(chat, projectHub.getState().projects)?.id === projectId;
  };
  // A task whose prompt waits for its turn is still labelled "Waiting", but loses Start and
  // Remove, so that it isn't queued a second time.
  const isNext = useServiceState(turnState, ({ waitingPrompts }) => waitingPrompts.some(({ text, sessionId }) => text === task && isHere(sessionId)));
  // It leaves the list once it is done; started again meanwhile, it would be done twice.
  const isRunning = useServiceState(chatStore, ({ busySessionId }) => getRunningTurn()?.goal === task && isHere(busySessionId ?? ""));

  async function drop() {
    // The argument is awaited before showToast runs, so the message appears only after the hub has
    // answered, and that answer becomes the toast's undo.
    showToast("The task is removed.", { undo: await projectHub.dropQueuedTask(projectId, task) });
  }

  return (
    <li className="flex items-center gap-2">
      <span className="min-w-0 flex-1 truncate" title={task}>{isRunning ? "At work" : "Waiting"}: <span className="text-strong">{task}</span></span>
      {!isRunning && !isNext && (
        <>
          <Button size="small" aria-label={`Start: ${task}`} onClick={onStart}>Start</Button>
          <IconButton size="small" icon={X} label={`Remove: ${task}`} onClick={drop} />
        </>
      )}
    </li>
  );
}

interface CompletedProjectProps {
  project: ProjectRecord;
  onReopened: () => void;
  onExport: () => Promise<void>;
}

export function CompletedProject({ project, onReopened, onExport }: CompletedProjectProps) {
  // A record without completedAt shows its last update as the day of completion.
  const { id, name, path, files, completedAt, updatedAt } = project;

  async function reopen() {
    // Awaited before onReopened, which turns ProjectsScreen to the active list: the project should
    // have its new status by then.
    await projectHub.setProjectStatus(id, "in_progress");
    // Its chat comes on screen as well: else what he types next would go to another project.
    chooseProject(project);
    onReopened();
  }

  return (
    <Card
      title={name}
      tone="done"
      aside={<Pill tone="done">completed</Pill>}
      buttons={
        <>
          <Button onClick={onExport}>Export Backup</Button>
          <Button onClick={reopen}>Reopen Project to Make Updates</Button>
        </>
      }
    >
      <p>Path: {path} • Completed: {dayAndClock.format(completedAt ?? updatedAt)}</p>
      <p>{countDone(project)} tasks completed • {files.length} project files saved</p>
    </Card>
  );
}

/**
 * Counts "done" alone, and counts the usual first steps too. One done, one failed and one pending
 * step give 1, shown as "1 of 3 done" on the unfinished card.
 */
function countDone({ checklist }: ProjectRecord): number {
  return checklist.filter(({ status }) => status === "done").length;
}
