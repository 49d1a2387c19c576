import { createId } from "#common/ids.ts";
import { getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import { getPlansWorkspaceSnapshot } from "#plans/store/plan-store.ts";
import { upsertPlanArtifact } from "#plans/store/save-plan.ts";
import { projectOnScreen } from "#turn/sessions/project-on-screen.ts";
import { openEditor } from "./plan-screen.ts";
import { tell } from "./tell.ts";

const title = "New Architectural Blueprint";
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
export async function beginPlan(): Promise<void> {
  const saved = await tell(upsertPlanArtifact({
    planId: createId("plan", 4),
    createNewSeparatePlan: true,
    sessionId: getCurrentChatSessionId(),
    companyEntityId: getPlansWorkspaceSnapshot().activeCompanyEntityId,
    projectPath: projectOnScreen()?.path,
    title,
    markdown: template,
    changeSummary: "Created manual blueprint v1",
    source: "user_edit",
  }));
  if (saved.ok) openEditor(saved.fullPlan);
}
