import { reasonOf } from "#common/text/reason-of.ts";
import { showToast } from "./show-toast.ts";

/** What was only broken off. The code editor has its own name for that. */
const harmless = new Set(["AbortError", "Canceled"]);

/** No click ends in silence: what fails and is told nowhere else stands in a toast. Gives back what ends that. */
export function tellOfFailures(): () => void {
  const tell = ({ reason }: PromiseRejectionEvent) => {
    if (!harmless.has((reason as { name?: string } | null)?.name ?? "")) showToast(`That didn't work: ${reasonOf(reason)}`, { tone: "failed" });
  };
  addEventListener("unhandledrejection", tell);
  return () => removeEventListener("unhandledrejection", tell);
}
