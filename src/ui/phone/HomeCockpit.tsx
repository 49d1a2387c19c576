import { Monitor } from "lucide-react";
import { useEffect, useState } from "react";
import { pause } from "#common/pause.ts";
import { deviceFleetManager } from "#devices/fleet/device-fleet-manager.ts";
import { homeMission } from "#workbench/mission/phone/home-mission.ts";
import { classes } from "../kit/classes.ts";
import { useServiceState } from "../kit/hooks/use-service-state.ts";
import { EmptyState } from "../kit/layout/EmptyState.tsx";
import { ScrollArea } from "../kit/layout/ScrollArea.tsx";
import { StatusDot } from "../kit/signs/StatusDot.tsx";

/** Between the end of one picture and the next. */
const pictureMs = 1500;

/** On the phone: what the computer does and shows at this moment. */
export function HomeCockpit() {
  const { mission, problem } = useServiceState(homeMission);
  const { picture, isMissing } = useScreenAtHome();
  const [isLarge, setIsLarge] = useState(false);
  const atWork = problem ? null : mission?.atWork;
  return (
    <ScrollArea className="flex flex-col gap-3 p-3">
      <p className="flex items-start gap-2">
        <span className="mt-1.5 flex"><StatusDot tone={atWork ? "running" : "neutral"} /></span>
        <span className="min-w-0">
          <span className="block font-medium wrap-anywhere">{atWork ? atWork.step || "At work" : problem || "Nothing to do at the moment."}</span>
          {atWork?.chat && <span className="block truncate text-soft">{`For “${atWork.chat}”`}</span>}
        </span>
      </p>
      {picture ? (
        <>
          <button
            type="button"
            aria-pressed={isLarge}
            aria-label={isLarge ? "Show all of the screen" : "Show the screen larger"}
            onClick={() => setIsLarge(!isLarge)}
            className="shrink-0 overflow-auto rounded-control border border-line"
          >
            <img src={picture} alt="The screen of your computer" className={classes("h-auto max-w-none", isLarge ? "w-[280%]" : "w-full")} />
          </button>
          {problem && <p className="text-center text-label text-soft">This is how it was last.</p>}
          <p className="text-center text-label text-soft">{isLarge ? "Tap to see all of it." : "Tap to see it larger."}</p>
        </>
      ) : !problem && (
        <EmptyState icon={Monitor}>{isMissing ? "Your computer shows nothing at the moment: it has no screen, and no page is open." : "The picture of your computer's screen is on its way."}</EmptyState>
      )}
    </ScrollArea>
  );
}

/** One picture after the other, as long as the owner looks. */
function useScreenAtHome() {
  const [isMissing, setIsMissing] = useState(false);
  useEffect(() => {
    let isShown = true;
    void (async () => {
      while (isShown) {
        const taken = document.hidden || (await deviceFleetManager.captureRemoteDeviceScreen(undefined, true));
        if (isShown) setIsMissing(!taken);
        await pause(pictureMs);
      }
    })();
    return () => {
      isShown = false;
    };
  }, []);
  const picture = useServiceState(deviceFleetManager, ({ remoteScreenDataUrl }) => remoteScreenDataUrl);
  return { picture, isMissing };
}
