import { Monitor } from "lucide-react";
import { useEffect, useState } from "react";
import { pause } from "#common/pause.ts";
import { takePictureOfWork } from "#workbench/mission/phone/ask-home.ts";
import { homeMission } from "#workbench/mission/phone/home-mission.ts";
import { classes } from "../kit/classes.ts";
import { useServiceState } from "../kit/hooks/use-service-state.ts";
import { EmptyState } from "../kit/layout/EmptyState.tsx";
import { ScrollArea } from "../kit/layout/ScrollArea.tsx";
import { StatusDot } from "../kit/signs/StatusDot.tsx";

/** Between the end of one picture and the next. */
const pictureMs = 1500;

/** On the phone: what the computer does at this moment, and the page that it has open for what he has asked for here. */
export function HomeCockpit() {
  const { mission, problem } = useServiceState(homeMission);
  const taken = usePageOfWork();
  // Once the owner has taken his computer back, it is nobody's business here.
  const picture = problem && !mission ? null : taken;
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
            aria-label={isLarge ? "Show all of the page" : "Show the page larger"}
            onClick={() => setIsLarge(!isLarge)}
            className="shrink-0 overflow-auto rounded-control border border-line"
          >
            <img src={picture.dataUrl} alt="The page at work" className={classes("h-auto max-w-none", isLarge ? "w-[280%]" : "w-full")} />
          </button>
          {problem && <p className="text-center text-label text-soft">This is how it was last.</p>}
          {picture.chat && picture.chat !== atWork?.chat && <p className="truncate text-center text-label text-soft">{`For “${picture.chat}”`}</p>}
          <p className="text-center text-label text-soft">{isLarge ? "Tap to see all of it." : "Tap to see it larger."}</p>
        </>
      ) : !problem && (
        <EmptyState icon={Monitor}>{picture === null ? "No page is open for what you have asked for here." : "The picture of the page is on its way."}</EmptyState>
      )}
    </ScrollArea>
  );
}

/** One picture after the other, as long as the owner looks. Null where no page is open, undefined until that is known. */
function usePageOfWork() {
  const [picture, setPicture] = useState<Awaited<ReturnType<typeof takePictureOfWork>>>();
  useEffect(() => {
    let isShown = true;
    void (async () => {
      while (isShown) {
        // Without a connection, what was there last still helps.
        const next = document.hidden ? undefined : await takePictureOfWork().catch(() => undefined);
        if (isShown && next !== undefined) setPicture(next);
        await pause(pictureMs);
      }
    })();
    return () => {
      isShown = false;
    };
  }, []);
  return picture;
}
