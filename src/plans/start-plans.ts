import { chatStore } from "#conversation/session/chat-store.ts";
import { onWindowEvent } from "#platform/windows/window-events.ts";
import { projectOnScreen, shownProject } from "#projects/chats/project-on-screen.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { startReviews } from "./reviews/records/review-runs.ts";
import { fetchWithCopy, followMovedProjects, followOtherWindows } from "./store/change-plan.ts";
import { fetchPlanArtifact } from "./store/fetch-plan.ts";
import { followMissions } from "./store/missions/follow-missions.ts";
import { companyOfProject } from "./store/plan-company.ts";
import { refreshCardsOnOpening } from "./store/plan-display.ts";
import {
  askForPlanView, findOpenPlan, followUnlockedCompanies, getPlansWorkspaceSnapshot, isOpenPlan, loadPlansForCompany, plansMadeIn,
  selectPlan, setPlansCompany,
} from "./store/plan-store.ts";

/** Shows the plans and reviews of the company on screen, and keeps them in line with the work. Gives back what ends that. */
export function startPlans(): () => void {
  const stops = [
    followUnlockedCompanies(), followOtherWindows(), followMovedProjects(), followMissions(), startReviews(), followCompany(), fetchPlansAtWork(), refreshCardsOnOpening(),
    onWindowEvent("daravor-plan-show-diff", ({ planId }) => askForPlanView(planId, "diff")),
    onWindowEvent("daravor-run-plan-review-council", async (request) => {
      const { runPlanReviewCouncil } = await import("./council/run-plan-review-council.ts");
      await runPlanReviewCouncil(request);
    }),
  ];
  return () => stops.forEach((stop) => stop());
}

/** What the owner says in a chat is about a plan that was made there. */
function turnToPlanOfChat(sessionId: string): void {
  const { plans, activePlanId, isUnlockedForNewPlan } = getPlansWorkspaceSnapshot();
  const meant = plansMadeIn(sessionId, plans.filter(isOpenPlan), projectOnScreen());
  const [newest] = meant;
  if (isUnlockedForNewPlan || !newest || meant.some(({ planId }) => planId === activePlanId)) return;
  selectPlan(newest.planId, undefined, newest.companyEntityId);
  // For the next request to the model.
  void fetchPlanArtifact(newest.planId, newest.companyEntityId);
}

function followCompany(): () => void {
  let followed = "";
  const follow = () => {
    const company = companyOfProject(projectOnScreen());
    // In a chat of another company the owner may open a plan of that one: it stays until he leaves the chat.
    const place = `${company} ${chatStore.getState().activeSessionId}`;
    if (place === followed) return;
    followed = place;
    void setPlansCompany(company).then(() => place === followed && turnToPlanOfChat(chatStore.getState().activeSessionId));
  };
  follow();
  const stops = [shownProject.subscribe(follow), chatStore.subscribe(follow)];
  return () => stops.forEach((stop) => stop());
}

/** A task may be for another company than the one on screen, and the model is told of a plan only what was fetched. */
function fetchPlansAtWork(): () => void {
  let followed = "";
  const follow = () => {
    const { busySessionId } = chatStore.getState();
    const company = companyOfProject(projectHub.getActiveProject());
    const task = busySessionId === null ? "" : `${company} ${busySessionId}`;
    if (task === followed) return;
    followed = task;
    if (busySessionId === null) return;
    void loadPlansForCompany(company).then(() => {
      const plan = findOpenPlan(company, busySessionId);
      return plan && fetchWithCopy(plan);
    });
  };
  follow();
  const stops = [projectHub.subscribe(follow), chatStore.subscribe(follow)];
  return () => stops.forEach((stop) => stop());
}
