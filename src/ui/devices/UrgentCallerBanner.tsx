import { heardEvents, noteCallerSeen, receptionists } from "#connectors/telephony/receptionists.ts";
import { companyIdentityOf } from "#common/projects/company-identity.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { ProjectRecord } from "#projects/hub/project-records.ts";
import { openSettings } from "../docks/settings/settings-view.ts";
import { chooseProject } from "../frame/choose-project.ts";
import { Button } from "../kit/controls/Button.tsx";
import { shortMoment } from "../kit/dates.ts";
import { useServiceState } from "../kit/hooks/use-service-state.ts";
import { Banner } from "../kit/layout/Banner.tsx";

const longestText = 200;
/** Nobody waits that long for a call back. */
const waitsMs = 24 * 60 * 60_000;

/** Somebody couldn't wait, and the receptionist has answered him. Not every owner has a watch, or lights that tell him. */
export function UrgentCallerBanner() {
  const caller = useServiceState(heardEvents, (events) => events.filter(({ isUrgent, isSeen, at }) => isUrgent && !isSeen && Date.now() - at < waitsMs).toSorted((one, other) => other.at - one.at)[0]);
  const companyName = useServiceState(receptionists, (all) => caller && all[caller.companyId]?.companyName);
  if (!caller) return null;
  const { id, from, kind, at, text } = caller;
  // The next one may wait behind this one.
  const dismiss = () => noteCallerSeen(id);
  const open = () => {
    dismiss();
    // The settings show the callers of the company on screen.
    const isOfCaller = (project: ProjectRecord | null) => companyIdentityOf(project).companyEntityId === caller.companyId;
    const own = projectHub.getState().projects.find(isOfCaller);
    if (!isOfCaller(projectOnScreen()) && (own || isOfCaller(null))) chooseProject(own ?? null);
    openSettings("business");
  };
  const deed = `${from || "Somebody"} ${kind === "text" ? "wrote to" : "called"} ${companyName || "you"}`;
  return (
    <Banner tone="waiting" onDismiss={dismiss} action={<Button size="small" onClick={open}>Show callers</Button>}>
      {`Urgent: ${deed}, ${shortMoment(at)}. ${firstCharacters(text, longestText)}`.trim()}
    </Banner>
  );
}
