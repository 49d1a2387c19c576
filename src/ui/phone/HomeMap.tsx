/*
 * Draws the state of `homeMission` as one scrolling page: what waits for a yes comes first, then
 * the project's progress, its other plans, a card for each module, and at the end what was put
 * off. Until a mission has arrived there is just a spinner, or the problem with a button to work
 * on the computer. Once there is one, it stays on show through later problems, with a note above
 * it. A look at a page, whether from the header, a release or a module, goes through `shownPage`,
 * which opens the one `PagePicture` at the end.
 */
import { Eye, Map as MapSign, Unplug } from "lucide-react";
import { useState } from "react";
import { deviceFleetManager } from "#devices/fleet/device-fleet-manager.ts";
import { countModules } from "#workbench/atlas/atlas-modules.ts";
import { modulesOfSnapshot } from "#workbench/atlas/modules-of-snapshot.ts";
import { homeMission, planIdOf, waitingIn } from "#workbench/mission/phone/home-mission.ts";
import type { ShownPage } from "#workbench/mission/phone/phone-mission.ts";
import type { SendPanelPrompt } from "../docks/app/send-panel-prompt.ts";
import { Button } from "../kit/controls/Button.tsx";
import { useServiceState } from "../kit/hooks/use-service-state.ts";
import { EmptyState } from "../kit/layout/EmptyState.tsx";
import { Fold } from "../kit/layout/Fold.tsx";
import { ScrollArea } from "../kit/layout/ScrollArea.tsx";
import { ProgressBar } from "../kit/signs/ProgressBar.tsx";
import { StatusDot } from "../kit/signs/StatusDot.tsx";
import { Spinner } from "../kit/signs/Spinner.tsx";
import { ModuleCard } from "../chat/mobile/map/ModuleCard.tsx";
import { moduleRequests } from "../chat/mobile/map/module-requests.ts";
import { hasPage } from "./has-page.ts";
import { HomeProjectChoice } from "./HomeProjectChoice.tsx";
import { PagePicture } from "./PagePicture.tsx";
import { PlansToRead } from "./PlansToRead.tsx";
import { ReleaseCard } from "./ReleaseCard.tsx";
import { WaitingPlanCard } from "./WaitingPlanCard.tsx";

/** On the phone: what waits for the owner's yes, and how far his app is. */
export function HomeMap({ onSendPrompt }: { onSendPrompt: SendPanelPrompt }) {
  // The hooks of this component stand above the early return for a missing mission, because React
  // needs the same hooks in the same order at each render.
  const home = useServiceState(homeMission);
  // The first list fills the top of the page, the second the fold at its end. A card learns that
  // it is put off by finding the very same object in the second list, so copies would not match.
  const [waiting, putOff] = [waitingIn(home), waitingIn(home, true)];
  const [selectedId, setSelectedId] = useState("");
  const [shownPage, setShownPage] = useState<ShownPage | null>(null);
  // Called without a release, it asks for the page of the project as it is; the choice of other
  // pages below depends on that difference.
  const show = (route: string, releaseId = "") => setShownPage({ route, releaseId });
  const { mission, problem } = home;

  if (!mission) {
    return problem ? <EmptyState icon={Unplug} action={<WorkThereButton />}>{problem}</EmptyState> : <div className="m-auto"><Spinner label="Asking your computer" /></div>;
  }
  const { runQa, planNextStep } = moduleRequests(onSendPrompt);
  const { projectName, modules, changes, doneSteps, totalSteps } = mission;
  // Changed files can get a card here as well, beside the modules. Just those cards that are the
  // same object as an entry of `pages` get a way to look at them.
  const cards = modulesOfSnapshot({ atlasModules: modules, recentDiffs: changes });
  // A changed file is none.
  const pages = modules.filter(hasPage);
  // The other pages are offered for the project itself and for a release that is on screen. For a
  // release "r2" while "r1" is on screen this is false, and the picture offers no pages beyond the
  // first, as the modules listed here needn't be those of "r2".
  const isShownHere = !shownPage?.releaseId || mission.releases.some(({ id, isOnScreen }) => isOnScreen && id === shownPage.releaseId);
  // Releases come before plans, in both places where the cards are shown.
  const cardsOf = ({ releases, plans }: typeof waiting) => [
    ...releases.map((release) => <ReleaseCard key={release.id} release={release} isPutOff={putOff.releases.includes(release)} onLook={() => show("/", release.id)} />),
    ...plans.map((plan) => <WaitingPlanCard key={planIdOf(plan)} plan={plan} isPutOff={putOff.plans.includes(plan)} />),
  ];
  // Made before the markup because the fold shows their number: one release and two plans give
  // "Put off (3)", and with none the fold is left out.
  const laterCards = cardsOf(putOff);
  return (
    <ScrollArea className="flex flex-col gap-3 p-3">
      {problem && <p className="text-soft">{`This is how it was last. ${problem}`}</p>}
      {cardsOf(waiting)}
      {mission.goesOnline && <p className="flex items-center gap-2"><StatusDot tone="running" />{mission.goesOnline}</p>}
      {projectName && (
        <header className="flex items-center gap-3">
          <div className="min-w-0 flex-1">
            <h2 className="truncate text-title font-semibold">{projectName}</h2>
            <p className="text-soft tabular-nums">{describeCounts(countModules(cards))}</p>
          </div>
          {/* The card above has one of its own. */}
          {pages.length > 0 && !waiting.releases.some(({ isOnScreen }) => isOnScreen) && <Button icon={Eye} onClick={() => show("/")}>Look at it</Button>}
        </header>
      )}
      {totalSteps > 0 && (
        <div className="flex items-center gap-3 text-label text-soft tabular-nums">
          <ProgressBar label="Steps of the plan" value={doneSteps / totalSteps} tone={doneSteps === totalSteps ? "done" : "running"} />
          <span className="shrink-0">{`${doneSteps} of ${totalSteps} steps`}</span>
        </div>
      )}
      <PlansToRead plans={mission.otherPlans} />
      {cards.length === 0 && (
        <EmptyState icon={MapSign} action={!projectName && <HomeProjectChoice />}>
          {projectName ? "This project has no pages yet. Tell the chat what your app should do." : describeNoProject(mission.projects.length > 0)}
        </EmptyState>
      )}
      {cards.map((card) => (
        <ModuleCard
          key={card.id}
          module={card}
          isSelected={card.id === selectedId}
          onSelect={() => setSelectedId(card.id === selectedId ? "" : card.id)}
          onRunQa={() => runQa(card)}
          onPlanNextStep={() => planNextStep(card)}
          onLook={pages.includes(card) ? () => show(card.route) : undefined}
        />
      ))}
      {laterCards.length > 0 && <Fold label={`Put off (${laterCards.length})`}>{laterCards}</Fold>}
      <PagePicture
        page={shownPage}
        others={isShownHere ? pages : []}
        onChoose={(route) => show(route, shownPage?.releaseId)}
        onClose={() => setShownPage(null)}
      />
    </ScrollArea>
  );
}

function describeNoProject(canChoose: boolean): string {
  return canChoose ? "Choose a project, and the places of its app stand here." : "There is no project on your computer. Once there is one, the places of its app stand here.";
}

/** The owner has taken his computer back there, or has let it go here. */
function WorkThereButton() {
  // Finds nothing while a device is already under remote control, and otherwise takes the first
  // active device other than this one. With nothing found, no button appears.
  const computer = useServiceState(deviceFleetManager, ({ remoteControlTarget, activeDaraVorDevices }) =>
    (remoteControlTarget ? undefined : activeDaraVorDevices.find(({ isThisDevice }) => !isThisDevice)));
  return computer && <Button kind="primary" onClick={() => deviceFleetManager.startRemoteControl(computer)}>Work on it</Button>;
}

function describeCounts({ green, yellow, orange, red }: ReturnType<typeof countModules>): string {
  // The order here is the order on screen, and counts of zero drop out: 3 green, 0 yellow, 1
  // orange and 0 red become "3 built · 1 in work". With all at zero the line is empty.
  const counts = [[green, "built"], [yellow, "to test"], [orange, "in work"], [red, "planned"]] as const;
  return counts.filter(([count]) => count > 0).map(([count, word]) => `${count} ${word}`).join(" · ");
}
