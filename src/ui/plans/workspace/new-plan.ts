/*
 * Saves a new plan from the template or from a given draft, then selects it and opens it in the
 * editor. The save has to come first, because the selection and the editor work with the id,
 * company and version that it returns. If it is refused, the screen stays as it was.
 */
import { createId } from "#common/ids.ts";
import { getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import { upsertPlanArtifact } from "#plans/store/changes/save-plan.ts";
import { companyOfProject } from "#plans/store/plan-company.ts";
import { selectPlan } from "#plans/store/plan-store.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { tellRefusal } from "../tell-refusal.ts";
import { changePlanScreen, textOf } from "./screen-state/plan-screen.ts";

const title = "New Architectural Blueprint";
/**
 * The heading repeats the title, so the two agree from the start.
 */
const template = `# ${title}

What is to be built, and for whom.

## Decisions

- 

## Steps

- [ ] First step

## How it is checked

- [ ] What must work at the end
`;

/** Begins a plan of the owner's own, open in the editor. */
export async function beginPlan(draft = { title, markdown: template }): Promise<void> {
  // There may be no project on screen; the plan is then saved without a path.
  const project = projectOnScreen();
  const saved = await tellRefusal(upsertPlanArtifact({
    planId: createId("plan", 4),
    createNewSeparatePlan: true,
    sessionId: getCurrentChatSessionId(),
    companyEntityId: companyOfProject(project),
    projectPath: project?.path,
    ...draft,
    changeSummary: "Created manual blueprint v1",
    source: "user_edit",
  }));
  if (!saved.ok) return;
  const { planId, companyEntityId, version } = saved.summary;
  // While a task runs, the dock may still show the plans of its company.
  selectPlan(planId, version, companyEntityId);
  // With isNew set, discarding in the editor deletes the plan again, as long as no further version
  // has been saved.
  changePlanScreen(saved.fullPlan, { edited: { ...textOf(saved.fullPlan), isNew: true } });
}
