/*
 * Offers two test runs, one for the milestone and one for the whole app, and hands each click
 * straight to its starter. Whether a coding program is there changes only the sentence about who
 * learns of the faults; both buttons work the same.
 */
import { ClipboardCheck, ListChecks } from "lucide-react";
import { Button } from "../../kit/controls/Button.tsx";
import { testMilestone, testWholeApp } from "./start-director-qa.ts";

/** The owner wants his app tested now, also when nothing new was delivered. */
export function DirectorQaButtons({ hasProgram }: { hasProgram: boolean }) {
  return (
    <section aria-label="Tests">
      <h3 className="caps pt-2">Tests</h3>
      <p className="text-soft">{`The app is tried out on this computer, and ${hasProgram ? "your coding program hears of each fault" : "you read in the chat what is broken"}.`}</p>
      <div className="mt-1 flex flex-wrap gap-2">
        <Button icon={ClipboardCheck} onClick={testMilestone}>Test this milestone</Button>
        <Button icon={ListChecks} onClick={testWholeApp}>Test the whole app</Button>
      </div>
    </section>
  );
}
