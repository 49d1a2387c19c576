/*
 * Does one job at a time in the page of an AI chat, from looking for the composer to asking for an
 * answer anew, and finds its way by the selectors in parts. Both imports are types only and the
 * helpers sit inside the function, so at run time it needs nothing but its arguments and the page.
 * Nothing is kept between calls: elements are looked up afresh, and comparing two readings is left
 * to the caller.
 */
import type { ChatParts } from "#settings/web-ai-providers.ts";
import type { StreamSigns } from "../answer/answer-stream.ts";

/** Whether a question can be put. */
interface ChatReadiness {
  composer: "missing" | "empty" | "filled";
  canSend: boolean;
  /** What the page says around the conversation. */
  pageText: string;
}

export interface LatestAnswer extends StreamSigns {
  /**
   * Markup, cut off at longestAnswer, so a very long one may end within a tag.
   */
  latestHtml: string;
  errorBannerDetected: boolean;
}

interface ChatJobs {
  look(): ChatReadiness;
  /** Puts the cursor into the composer, with all that stands there chosen. False where there is none. */
  enterComposer(): boolean;
  send(): { clicked: boolean; label?: string };
  readAnswer(): LatestAnswer;
  clickWebAiStopButton(): { clicked: boolean; label?: string };
  /** Has the page answer a question anew that stands in it already. */
  triggerNativeRegenerate(): { promptAlreadyPersisted: boolean; clickedNativeRegenerate: boolean; buttonLabel?: string };
}
export type ChatJob = keyof ChatJobs;
export type ChatJobResult<Job extends ChatJob> = ReturnType<ChatJobs[Job]>;

/** Runs in the page of an AI chat. `prompt` is for `triggerNativeRegenerate`. */
export function workInChatPage<Job extends ChatJob>(job: Job, parts: ChatParts, prompt: string): ChatJobResult<Job> {
  // In characters of markup. No answer is longer, and one without end would hold up the studio.
  const longestAnswer = 600_000;
  const all = (selector: string) => [...document.querySelectorAll<HTMLElement>(selector)];
  const oneLine = (text: string | null | undefined) => (text ?? "").replace(/\s+/g, " ").trim();
  // The size also catches what lies in a parent that isn't displayed: its own display value says
  // nothing of that, but it measures 0 by 0.
  const isVisible = (element: Element) => {
    const { width, height } = element.getBoundingClientRect();
    const { display, visibility, opacity } = getComputedStyle(element);
    return width >= 4 && height >= 4 && display !== "none" && visibility !== "hidden" && opacity !== "0";
  };
  const isUsable = (element: Element) => !(element as HTMLButtonElement).disabled && element.getAttribute("aria-disabled") !== "true";
  const labelOf = (button: Element) => oneLine(`${button.getAttribute("aria-label") ?? ""} ${button.textContent ?? ""}`);
  // In other languages, its label says something else.
  const findStopButton = () => all(parts.stopButtons).find((button) => !(button as HTMLButtonElement).disabled && isVisible(button));
  // The provider's own selector goes first, then the general ones. Of several visible matches the
  // last in the page counts.
  const findComposer = () => {
    const known = all(parts.composer).findLast(isVisible);
    return known ?? all("[role='textbox'][contenteditable='true'], textarea").findLast(isVisible);
  };
  // The order of the selectors counts before the place in the page: a usable match of the first
  // wins over a match of the second that stands further up.
  const findSendButton = () => {
    for (const selector of parts.sendButtons) {
      const button = all(selector).find((candidate) => {
        const { width, height } = candidate.getBoundingClientRect();
        return width >= 6 && height >= 6 && isUsable(candidate);
      });
      if (button) return { button, selector };
    }
    return undefined;
  };
  const readAround = () => {
    // Earlier conversations are called after what was asked in them: "Daily limit reached".
    const titles = ["nav", "aside", "[role='navigation']", "li a[href]"];
    // None of these parts may be an empty string: a gap in the joined list would make matches
    // throw.
    const leftOut = ["script", "style", "noscript", ...titles, parts.answers, parts.composer, ...parts.questions].join(", ");
    // Rejecting drops an element with all that is in it; skipping would still visit its children.
    // Where checkVisibility is missing, the element counts as visible.
    const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT, (node) => {
      const isOut = node instanceof Element && (node.matches(leftOut) || node.checkVisibility?.() === false);
      return isOut ? NodeFilter.FILTER_REJECT : NodeFilter.FILTER_ACCEPT;
    });
    let text = "";
    // The space keeps the words of neighbouring elements apart. The length is checked between text
    // nodes, so the last one goes in whole and may exceed the limit.
    while (text.length < 20_000 && walker.nextNode()) if (walker.currentNode instanceof Text) text += ` ${walker.currentNode.data}`;
    return oneLine(text);
  };

  const jobs: ChatJobs = {
    look() {
      const composer = findComposer();
      // A textarea has a value, if only an empty one, while an editable element has none and gives
      // its text. Without a composer this stays undefined, which tells "missing" from "empty".
      const written = composer && ((composer as HTMLTextAreaElement).value ?? composer.textContent ?? "");
      const state = written === undefined ? "missing" : written.trim() ? "filled" : "empty";
      return { composer: state, canSend: findSendButton() !== undefined, pageText: readAround() };
    },

    enterComposer() {
      const composer = findComposer();
      composer?.focus();
      if (composer instanceof HTMLTextAreaElement) composer.select();
      else if (composer) getSelection()?.selectAllChildren(composer);
      return composer !== undefined;
    },

    send() {
      const found = findSendButton();
      found?.button.click();
      return found ? { clicked: true, label: found.button.getAttribute("aria-label") || found.selector } : { clicked: false };
    },

    readAnswer() {
      const answers = all(parts.answers);
      const latest = answers.at(-1);
      const research = parts.research && all(parts.research).findLast(isVisible)?.textContent;
      return {
        responseCount: answers.length,
        // A picture alone is an answer, too.
        latestVisibleLength: latest ? latest.innerText.trim().length + latest.querySelectorAll("img").length : 0,
        latestHtml: latest?.innerHTML.slice(0, longestAnswer) ?? "",
        isStopButtonVisible: findStopButton() !== undefined,
        isThinkingActive: Boolean(parts.busySigns && all(parts.busySigns).some(isVisible)),
        researchStatusText: oneLine(research || "").slice(0, 200),
        errorBannerDetected: all("[role='alert']").some((alert) => {
          return isVisible(alert) && /went wrong|error|try again|failed|unavailable/i.test(alert.textContent ?? "");
        }),
      };
    },

    clickWebAiStopButton() {
      const button = findStopButton();
      button?.click();
      return button ? { clicked: true, label: labelOf(button) } : { clicked: false };
    },

    triggerNativeRegenerate() {
      const textOf = (element: Element) => oneLine(element.textContent).toLowerCase();
      const question = parts.questions.map((selector) => all(selector).at(-1)).find((found) => found && textOf(found));
      // The first 90 characters are enough to know the prompt again, even where the page puts
      // words around it. An empty start has to be turned away, as it is contained in whatever text
      // stands there.
      const start = oneLine(prompt).toLowerCase().slice(0, 90);
      if (!question || !start || !textOf(question).includes(start)) return { promptAlreadyPersisted: false, clickedNativeRegenerate: false };
      const hintsOf = (button: Element) => oneLine(["aria-label", "mattooltip", "title"].map((name) => button.getAttribute(name) ?? "").join(" "));
      // A label or title need only contain the words, but the button's text has to be nothing
      // else: one that reads "Try again later" isn't meant.
      const button = all("button").findLast((candidate) => {
        const isMeant = /\b(?:redo|regenerate|try again)\b/i.test(hintsOf(candidate))
          || /^(?:redo|regenerate|regenerate response|try again|retry)$/i.test(oneLine(candidate.textContent));
        // Those above belong to earlier answers: anew, one of them would take the question's place.
        const isAbove = candidate.compareDocumentPosition(question) & Node.DOCUMENT_POSITION_FOLLOWING;
        return isMeant && !isAbove && isUsable(candidate) && isVisible(candidate);
      });
      // Not the same as a missing question: askAnew looks again for up to 4 seconds after this
      // result, but gives up at once when the question isn't there.
      if (!button) return { promptAlreadyPersisted: true, clickedNativeRegenerate: false };
      button.click();
      return { promptAlreadyPersisted: true, clickedNativeRegenerate: true, buttonLabel: hintsOf(button) || oneLine(button.textContent) };
    },
  };
  // Only the job asked for runs. The cast is needed because TypeScript doesn't tie the result of
  // the call to Job.
  return jobs[job]() as ChatJobResult<Job>;
}
