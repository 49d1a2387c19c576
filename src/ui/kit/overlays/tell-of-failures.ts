import { reasonOf } from "#common/text/reason-of.ts";
import { showToast } from "./show-toast.ts";

/** What was only broken off. The code editor has its own name for that. */
const harmless = new Set(["AbortError", "Canceled"]);
/** What fails later, such as a call that the computer slept through, is not what he has just clicked. */
const longestAfterClickMs = 60_000;

/** No click ends in silence: what fails and is told nowhere else stands in a toast. Gives back what ends that. */
export function tellOfFailures(): () => void {
  let clickedAt = -Infinity;
  const noteClick = () => (clickedAt = performance.now());
  const tell = ({ reason }: PromiseRejectionEvent) => {
    if (harmless.has((reason as { name?: string } | null)?.name ?? "") || performance.now() - clickedAt > longestAfterClickMs) return;
    showToast(`That didn't work: ${reasonOf(reason)}`, { tone: "failed" });
  };
  // Enter in a form and on a button also arrives as a click.
  addEventListener("click", noteClick, { capture: true });
  addEventListener("unhandledrejection", tell);
  return () => {
    removeEventListener("click", noteClick, { capture: true });
    removeEventListener("unhandledrejection", tell);
  };
}
