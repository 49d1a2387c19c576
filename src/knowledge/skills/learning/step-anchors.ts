import type { LearningTelemetry } from "#common/operations/xray-operations.ts";
import type { PlaybookStep } from "../../playbooks/playbook-types.ts";
import { anonymizeLearnedText } from "../../sites/learned-text.ts";

/** An element as the page's accessibility tree tells of it. */
type AxAnchor = LearningTelemetry["axAnchors"][number];

const shortestPart = 4;
/** Made anew with each build of the page, or by its place in a list. */
const unstable = new RegExp([
  ":nth-", "[.#](?:css|sc|jss|emotion|radix|headlessui|react-aria)[-_:]", "[.#][\\w-]*\\d{4,}(?![\\w-])",
  "[.#][\\w-]*?(?:[a-z]\\d+[a-z]+\\d|\\d[a-z]+\\d+[a-z])", "__(?=[\\w-]*\\d)[\\w-]{5,}$",
  // No selector of one element, but the name of a tag or a deed.
  "^\\w+$",
].join("|"), "i");

/** The step with what will find its element again. */
export function enrichStepWithAxAnchors(step: PlaybookStep, anchors: readonly AxAnchor[]): PlaybookStep {
  const anchor = findAnchor(step, anchors);
  const ownSelector = step.cssSelector && !isUnstableSelector(step.cssSelector) ? step.cssSelector : "";
  const selector = anchor?.testIdSelector || ownSelector || anchor?.stableCssSelector || step.tagName || anchor?.tagName || "button";
  const ariaRole = step.ariaRole || anchor?.ariaRole;
  const ariaName = step.ariaName || anchor?.ariaName || step.exactText;
  const tagName = step.tagName || anchor?.tagName;
  const testIdSelector = step.testIdSelector || anchor?.testIdSelector;
  return {
    ...step, cssSelector: anonymizeLearnedText(selector),
    ...(ariaRole && { ariaRole }), ...(ariaName && { ariaName }), ...(tagName && { tagName }), ...(testIdSelector && { testIdSelector }),
  };
}

export function isUnstableSelector(selector: string): boolean {
  return unstable.test(selector.trim());
}

function findAnchor({ ariaName, exactText }: PlaybookStep, anchors: readonly AxAnchor[]): AxAnchor | undefined {
  const key = plain(ariaName || exactText);
  if (!key) return undefined;
  const isPart = (name: string) => name !== "" && (name.includes(key) || key.includes(name));
  return anchors.find((anchor) => plain(anchor.ariaName) === key)
    ?? (key.length >= shortestPart ? anchors.find((anchor) => isPart(plain(anchor.ariaName))) : undefined);
}

function plain(text = ""): string {
  return text.trim().toLowerCase();
}
