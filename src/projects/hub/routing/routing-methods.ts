/*
 * Moves work between projects: it decides where a prompt belongs, puts notes and tasks into the
 * project they are meant for, and handles them once they wait there. The project store is the
 * shared state, and changes go into it before they are persisted or written to plan files. A note
 * goes to the inbox and two files, a task to the queue and the checklist. Text for the agent about
 * another project comes from the same search that opens that project's chat.
 */
import { createId } from "#common/ids.ts";
import type { Outcome } from "#common/operations/operation-types.ts";
import { localMinute } from "#common/text/local-day.ts";
import { openChat } from "#conversation/saving/open-chats.ts";
import type { ListedChat } from "#conversation/session/chat-types.ts";
import { chatsOfProject } from "../../chats/project-of-chat.ts";
import type { makeCreationMethods } from "../creation-methods.ts";
import type { makeChecklistMethods } from "#projects/hub/plans/checklist-methods.ts";
import type { PlanFiles } from "#projects/hub/plans/plan-files.ts";
import type { CrossProjectInboxItem } from "../project-lists.ts";
import { isSameName } from "../project-names.ts";
import type { ProjectRecord } from "../project-records.ts";
import type { ProjectStore } from "../project-store.ts";
import { classifyCrossCompanyIntent, findReferencedProject, type CrossProjectRouteDecision, type PreviousRoute } from "./cross-company-intent.ts";
import { buildReadOnlyProjectReferenceSummary } from "./reference-summary.ts";

interface RoutedNote {
  targetProjectName: string;
  note: string;
  fromProjectName?: string;
  category?: string;
}

type Others = Pick<ReturnType<typeof makeCreationMethods>, "createNewProject">
  & Pick<ReturnType<typeof makeChecklistMethods>, "addChecklistStep">
  & Pick<PlanFiles, "changePlan">;

/** Notes and tasks that reach a project from another one's chat. */
export function makeRoutingMethods(store: ProjectStore, { createNewProject, addChecklistStep, changePlan }: Others) {
  /** Puts a note into the project's inbox, and writes it into its NOTES.md and STATE.md. */
  async function appendNoteToProjectState(projectId: string, note: string, sourceName = "", category = "feature_idea"): Promise<ProjectRecord | null> {
    const target = store.find(projectId);
    if (!target) return null;
    const source = store.activeProject();
    // The inbox and the files take their text from this item, so both hold the trimmed note.
    const item: CrossProjectInboxItem = {
      id: createId("inbox", 4),
      sourceProjectId: source?.id ?? "external",
      sourceProjectName: sourceName || source?.name || "Active Session",
      targetProjectId: target.id,
      targetProjectName: target.name,
      category,
      note: note.trim(),
      createdAt: Date.now(),
      read: false,
      status: "unread",
    };
    // There it is safe, whatever becomes of the files.
    store.update(projectId, ({ crossProjectInbox }) => ({ crossProjectInbox: [item, ...crossProjectInbox] }));
    await store.persist(projectId);
    // Without a source name the line in the files tells no origin, though the inbox item still
    // falls back to the active project or "Active Session".
    const origin = sourceName && ` (Routed while working in ${sourceName})`;
    const block = `\n- **[${localMinute(Date.now())}] [${category.toUpperCase()}]${origin}**: ${item.note}`;
    // Headings for files that are still empty. A file with text keeps its own beginning.
    const heads = {
      "NOTES.md": `# ${target.name} — NOTES & DISCOVERY (NOTES.md)\n\n## 📥 Cross-Project Routed Notes`,
      "STATE.md": `# ${target.name} — STATE.md`,
    };
    for (const [file, head] of Object.entries(heads)) {
      // The change is given as a function of the file's present text, and the note goes to its
      // end. The files are written one after the other; if one fails, the inbox has already been
      // persisted.
      await changePlan(projectId, file, (text) => `${(text || head).trim()}\n${block}\n`, { isAllowedBesideAgent: true });
    }
    // Looked up again, since `target` was read before the inbox changed.
    return store.find(projectId);
  }

  return {
    appendNoteToProjectState,

    /** Whether a prompt belongs to another project than the one that the owner is in. */
    classifyCrossCompanyIntent(prompt: string, lastRoute: PreviousRoute | null, activeProjectId: string | null): CrossProjectRouteDecision {
      const { projects } = store.getState();
      // The store gives the projects and the clock gives the time; the classifier itself takes
      // both as facts, which lets tests choose them.
      return classifyCrossCompanyIntent({ prompt, projects, activeProjectId, lastRoute, now: Date.now() });
    },

    /** Fetches what `describeReferencedProject` tells of its chats: what was said there last. */
    async openReferencedChat(prompt: string, activeProjectId: string | null, sessions: readonly ListedChat[]): Promise<void> {
      const { projects } = store.getState();
      const project = findReferencedProject(prompt, projects, activeProjectId);
      // Opens the first of the project's chats. It has to be awaited before
      // `describeReferencedProject`, which is synchronous and can't fetch messages itself.
      if (project) await openChat(chatsOfProject(project.id, projects, sessions)[0]);
    },

    /** What the agent may know of the other project that a prompt names. "" when it names none. */
    describeReferencedProject(prompt: string, activeProjectId: string | null, sessions: readonly ListedChat[]): string {
      const { projects } = store.getState();
      // The same search as in `openReferencedChat`, so the same prompt and active project lead to
      // the same reference.
      const project = findReferencedProject(prompt, projects, activeProjectId);
      return project ? buildReadOnlyProjectReferenceSummary(project, chatsOfProject(project.id, projects, sessions)) : "";
    },

    /** A name that no project has begins a draft. */
    async routeCrossProjectNote({ targetProjectName, note, fromProjectName, category }: RoutedNote): Promise<Outcome<{ targetProject: ProjectRecord; createdAsDraft: boolean }>> {
      const wanted = targetProjectName.trim();
      // An empty `fromProjectName` is kept, as `??` replaces just a missing one. The note then
      // reaches the files without an origin.
      const source = fromProjectName ?? store.activeProject()?.name;
      // The id, the name or the company's name will do. Where several projects fit, the first in
      // the list gets the note.
      const known = store.getState().projects.find(({ id, name, companyName }) => [id, name, companyName].some((own) => isSameName(own, wanted)));
      const description = "Auto-created 🌱 Draft Project via Cross-Project Note Router.";
      const created = known ? null : await createNewProject({ name: wanted || "Draft Project", status: "draft", description });
      const target = known ?? (created?.ok ? created.project : null);
      if (!target) return { ok: false, error: `Could not locate or create target project "${wanted}"` };
      // A missing category becomes "feature_idea" through the default of
      // `appendNoteToProjectState`.
      const updated = await appendNoteToProjectState(target.id, note, source, category);
      return { ok: true, targetProject: updated ?? target, createdAsDraft: !known };
    },

    /** Lets a task wait in the project's queue and on its checklist. */
    async enqueueTaskForProject(projectId: string, task: string, sourceName = ""): Promise<ProjectRecord | null> {
      const text = task.trim();
      // The queue holds the bare text, the checklist may add the origin: "Buy cups" and "Buy cups
      // [Routed from Blue Note]". `isQueuedAs` relies on this exact form to bring the two together
      // again, so both places have to change together.
      const step = {
        id: `step_routed_${Date.now().toString(36).slice(-4)}`,
        step: sourceName ? `${text} [Routed from ${sourceName}]` : text,
        verification: "Pending execution in company workspace",
        status: "pending" as const,
      };
      store.update(projectId, ({ queuedTasks, checklist }) => ({
        queuedTasks: [...queuedTasks, text],
        checklist: [...checklist, step],
        lastTaskPrompt: text,
      }));
      await store.persist(projectId);
      return store.find(projectId);
    },

    /** The owner doesn't want it any more. Gives back what lets it wait again. */
    async dropQueuedTask(projectId: string, task: string): Promise<() => Promise<void>> {
      const before = store.find(projectId);
      // A step that is done stays on the checklist, even if its text is that of the dropped task.
      const isMeant = ({ step, status }: ProjectRecord["checklist"][number]) => status !== "done" && isQueuedAs(task, step);
      const step = before?.checklist.find(isMeant);
      // Of equal tasks in the queue just the first goes. A task that isn't queued has index -1,
      // which no entry has, and without a step nothing leaves the checklist.
      store.update(projectId, ({ queuedTasks, checklist }) => ({
        queuedTasks: queuedTasks.filter((_queued, index) => index !== queuedTasks.indexOf(task)),
        checklist: checklist.filter(({ id }) => id !== step?.id),
      }));
      await store.persist(projectId);
      // The undo function remembers the task and the removed step. Both come back at the end of
      // their lists, not at their old places, and changes made in between are kept.
      return async () => {
        store.update(projectId, ({ queuedTasks, checklist }) => ({ queuedTasks: [...queuedTasks, task], checklist: [...checklist, ...(step ? [step] : [])] }));
        await store.persist(projectId);
      };
    },

    /** What the owner makes of a note in the project's inbox. It stays in NOTES.md either way. */
    async triageCrossProjectInboxItem(
      projectId: string,
      itemId: string,
      action: "promote_to_milestone" | "send_to_agent" | "keep_in_notes",
    ): Promise<{ ok: true; item: CrossProjectInboxItem } | { ok: false }> {
      const known = store.find(projectId)?.crossProjectInbox.find(({ id }) => id === itemId);
      if (!known) return { ok: false };
      // Triage also marks the note as read. "send_to_agent" does no more than set the status here;
      // the caller gets the item back with its note.
      const item: CrossProjectInboxItem = { ...known, status: triaged[action], read: true };
      store.update(projectId, ({ crossProjectInbox }) => ({
        crossProjectInbox: crossProjectInbox.map((other) => (other.id === itemId ? item : other)),
      }));
      const { category, note, sourceProjectName } = item;
      if (action === "promote_to_milestone") {
        // This branch has no persist of its own: the new status is in the store before
        // `addChecklistStep` runs, and saving it is left to that call.
        await addChecklistStep(projectId, `[${category.toUpperCase()}] ${note}`, `Promoted from Cross-Project Inbox (${sourceProjectName})`);
      } else {
        await store.persist(projectId);
      }
      return { ok: true, item };
    },
  };
}

/** Whether a step of the checklist is the one that came with a task from another project. */
export function isQueuedAs(task: string, step: string): boolean {
  // The marker is part of the comparison, so the task "Buy cups" doesn't take the step "Buy cups
  // and pots" for its own.
  return step === task || step.startsWith(`${task} [Routed from `);
}

/**
 * `as const` keeps the literal values that the status of an inbox item needs. The table is read
 * when a note is triaged, by which time the module has loaded.
 */
const triaged = { promote_to_milestone: "promoted_to_milestone", send_to_agent: "sent_to_agent", keep_in_notes: "kept_in_notes" } as const;
