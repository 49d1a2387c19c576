/*
 * Keeps a project's queue of choices between two options, where each can be added, resolved and
 * opened again. The queue is part of the project record: a change replaces it through
 * store.update, then saveAndTell persists the project and sends its status. A pending choice is
 * the only kind that stops the same question from being added again.
 */
import { createId } from "#common/ids.ts";
import { nameToken } from "#common/text/name-token.ts";
import { uploadAutopilotStatus } from "../autopilot/status-upload.ts";
import type { ArchitectureDecision } from "../project-lists.ts";
import type { ProjectStore } from "../project-store.ts";

type Option = ArchitectureDecision["optionA"];

interface NewDecision {
  projectId?: string;
  milestoneId?: string;
  milestoneTitle?: string;
  question: string;
  contextSummary?: string;
  optionA: Option;
  optionB: Option;
  recommendedOption?: string;
}

/** Choices that the autopilot leaves to the owner, while it works on. */
export function makeDecisionMethods(store: ProjectStore) {
  async function saveAndTell(projectId: string): Promise<void> {
    await store.persist(projectId);
    // Looked up after saving, so the upload gets the record as it is by then. Nobody waits for the
    // upload.
    void uploadAutopilotStatus(store.find(projectId));
  }

  return {
    async enqueueArchitectureDecision({ projectId, ...asked }: NewDecision): Promise<ArchitectureDecision | null> {
      const project = projectId ? store.find(projectId) : store.activeProject();
      if (!project) return null;
      // A later task may come upon the same choice, while it still waits.
      const known = project.decisionQueue.find(({ status, question }) => status === "pending" && nameToken(question) === nameToken(asked.question));
      // The waiting one is returned as it is: options or a recommendation that came with the new
      // request aren't taken over.
      if (known) return known;
      // What was asked comes last and overrides the defaults. projectId was taken out of it
      // before, so the id of the project found holds, even when that is the active one.
      const decision: ArchitectureDecision = {
        id: createId("dec", 4), projectId: project.id, createdAt: Date.now(), status: "pending",
        milestoneId: "milestone_decision", milestoneTitle: "Architectural Trade-Off", contextSummary: "", recommendedOption: "A", ...asked,
      };
      store.update(project.id, ({ decisionQueue }) => ({ decisionQueue: [decision, ...decisionQueue] }));
      await saveAndTell(project.id);
      return decision;
    },

    /** "approved_a" takes the first option, anything else the second. */
    async resolveArchitectureDecision(projectId: string, decisionId: string, status: string, note = ""): Promise<ArchitectureDecision | null> {
      const resolvedAt = Date.now();
      // Searches the store at each call, which is why the last line returns the resolved decision
      // and not the earlier one.
      const findDecision = () => store.find(projectId)?.decisionQueue.find(({ id }) => id === decisionId) ?? null;
      if (!findDecision()) return null;
      store.update(projectId, ({ decisionQueue }) => ({
        decisionQueue: decisionQueue.map((decision) => {
          if (decision.id !== decisionId) return decision;
          const { optionA, optionB } = decision;
          const chosen = status === "approved_a" ? `Approved Option A: ${optionA.label}` : `Approved Option B: ${optionB.label}`;
          // The owner's note wins over the made one. Without a note, "approved_a" and a first
          // option labelled "SQLite" give "Approved Option A: SQLite".
          return { ...decision, status, resolvedAt, resolutionNote: note || chosen };
        }),
      }));
      await saveAndTell(projectId);
      return findDecision();
    },

    /** The owner hasn't meant it, or has changed his mind. */
    async reopenArchitectureDecision(projectId: string, decisionId: string): Promise<void> {
      // The decision keeps its place in the queue. An id that isn't there changes no entry, yet
      // the project is still saved and its status sent.
      store.update(projectId, ({ decisionQueue }) => ({
        decisionQueue: decisionQueue.map((decision) => (
          decision.id === decisionId ? { ...decision, status: "pending", resolvedAt: undefined, resolutionNote: undefined } : decision
        )),
      }));
      await saveAndTell(projectId);
    },
  };
}
