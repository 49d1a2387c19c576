import { onWindowEvent } from "#platform/windows/window-events.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import { startPlanReviewCouncil } from "./council/start-plan-review-council.ts";
import { startReviews } from "./reviews/review-store.ts";
import { followOtherWindows } from "./store/change-plan.ts";
import { followMissions } from "./store/missions/follow-missions.ts";
import { companyOfProject } from "./store/plan-company.ts";
import { askForPlanView, followUnlockedCompanies, setPlansCompany } from "./store/plan-store.ts";

/** Shows the plans and reviews of the company that the studio works for, and keeps them in line with the work. Gives back what ends that. */
export function startPlans(): () => void {
  const stops = [
    followUnlockedCompanies(), followOtherWindows(), followMissions(), startReviews(), startPlanReviewCouncil(), followCompany(),
    onWindowEvent("daravor-plan-show-diff", ({ planId }) => askForPlanView(planId, "diff")),
  ];
  return () => stops.forEach((stop) => stop());
}

function followCompany(): () => void {
  let followed = "";
  const follow = () => {
    const company = companyOfProject(projectHub.getActiveProject());
    if (company === followed) return;
    followed = company;
    void setPlansCompany(company);
  };
  follow();
  return projectHub.subscribe(follow);
}
