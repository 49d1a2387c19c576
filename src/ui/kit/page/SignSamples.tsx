/*
 * Shows the small signs that tell of a state: pills, dots, progress bars, spinners, placeholders
 * and key hints. It has no state and no handlers, so what it shows depends only on the props
 * written here and the shared list of tones. Pills and dots run through that same list, which lets
 * the two be compared tone by tone.
 */
import { Clock } from "lucide-react";
import { KeyHint } from "../signs/KeyHint.tsx";
import { Pill } from "../signs/Pill.tsx";
import { ProgressBar } from "../signs/ProgressBar.tsx";
import { Skeleton } from "../signs/Skeleton.tsx";
import { Spinner } from "../signs/Spinner.tsx";
import { StatusDot } from "../signs/StatusDot.tsx";
import { Row, Sample } from "./Sample.tsx";
import { tones } from "./sample-tones.ts";

/**
 * A progress value is a share from 0 to 1, so 0.62 is 62 percent, and null stands for a share that
 * isn't known. The bars for "Backup" and "Import" add a tone, for work that ended well at 1 or
 * stopped at 0.3.
 */
export function SignSamples() {
  // The dots have no text beside them, so each gets its tone's meaning as a label, the same words
  // that the pills show.
  return (
    <>
      <Sample name="Pill" file="signs/Pill.tsx" use="A word or figure about the thing it stands beside.">
        <Row>
          {tones.map(({ tone, meaning }) => (
            <Pill key={tone} tone={tone}>
              {meaning}
            </Pill>
          ))}
          <Pill tone="running" icon={Clock}>
            12 s
          </Pill>
        </Row>
      </Sample>
      <Sample name="StatusDot" file="signs/StatusDot.tsx" use="The same in a narrow place. Without text beside it, give it a label.">
        <Row>
          {tones.map(({ tone, meaning }) => (
            <StatusDot key={tone} tone={tone} label={meaning} />
          ))}
        </Row>
      </Sample>
      <Sample name="ProgressBar" file="signs/ProgressBar.tsx" use="Long work whose share is known, or not yet.">
        <ProgressBar label="Downloading the model" value={0.62} />
        <ProgressBar label="Indexing the project" value={null} />
        <ProgressBar label="Working through a list" value={0.4} isAlive />
        <ProgressBar label="Backup" value={1} tone="done" />
        <ProgressBar label="Import" value={0.3} tone="failed" />
      </Sample>
      <Sample name="Spinner" file="signs/Spinner.tsx" use="Short work in a narrow place.">
        <Row>
          <Spinner />
          <span className="text-soft">Looking for models</span>
        </Row>
      </Sample>
      <Sample name="Skeleton" file="signs/Skeleton.tsx" use="Keeps the place of what still loads, so that nothing jumps.">
        <div className="flex items-center gap-3">
          <Skeleton className="size-8" />
          <div className="flex flex-1 flex-col gap-2">
            <Skeleton className="h-3 w-2/5" />
            <Skeleton className="h-3 w-3/4" />
          </div>
        </div>
      </Sample>
      <Sample name="KeyHint" file="signs/KeyHint.tsx" use="Keys that do the same.">
        <Row>
          <KeyHint keys="Ctrl K" />
          <KeyHint keys="Shift Enter" />
          <KeyHint keys="Esc" />
        </Row>
      </Sample>
    </>
  );
}
