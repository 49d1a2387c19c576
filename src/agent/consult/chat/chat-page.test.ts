// @vitest-environment happy-dom
import { beforeEach, expect, it, vi } from "vitest";
import { chatPartsOf } from "#settings/web-ai-providers.ts";
import { answerToMarkdown } from "../answer/answer-markdown.ts";
import { workInChatPage } from "./chat-page.ts";

/**
 * Shorter than the 90 characters by which the page code knows a question again, so all of it is
 * compared.
 */
const question = "Is the plan for the new checkout sound?";
const clicked = vi.fn<(button: string) => void>();

// happy-dom lays nothing out, so sizes are made up: 20 by 20, or what data-side says. Without them
// no button would be large enough to press. The clicks are cleared because run returns all that
// have gathered.
beforeEach(() => {
  clicked.mockClear();
  vi.spyOn(Element.prototype, "getBoundingClientRect").mockImplementation(function size(this: Element) {
    const side = Number(this.getAttribute("data-side") ?? 20);
    return new DOMRect(0, 0, side, side);
  });
});
// Listens on the document, where clicks bubble up to, so it outlives the markup that each case
// puts into the body.
document.addEventListener("click", ({ target }) => clicked((target as Element).id));

const run = (job: "send" | "clickWebAiStopButton" | "triggerNativeRegenerate", html: string) => {
  document.body.innerHTML = html;
  workInChatPage(job, chatPartsOf("chatgpt"), question);
  return clicked.mock.calls.flat();
};
const asked = `<div data-message-author-role="user">${question.toUpperCase()}</div>`;

// A row gives the job, the markup and the ids expected to be clicked. The tiny button measures 5
// where sending needs 6, the hidden one 0 where stopping needs 4. Retry counts only as the whole
// text of a button, while a title need only contain "try again".
it.each<[string, Parameters<typeof run>[0], string, string[]]>([
  ["the first button that can be pressed", "send", "<button type='submit' id='form'></button><button aria-label='Send prompt' id='off' disabled></button><button aria-label='Send prompt' id='on'></button>", ["on"]],
  ["none that is too small", "send", "<button aria-label='Send prompt' data-side='5' id='tiny'></button>", []],
  ["the stop button on screen", "clickWebAiStopButton", "<button aria-label='Stop' data-side='0' id='hidden'></button><button aria-label='Stop streaming' id='stop'></button>", ["stop"]],
  ["the last way to ask again", "triggerNativeRegenerate", `${asked}<button id="first">Retry</button><button title="Try again…" id="last"></button><button id="other">Share</button>`, ["last"]],
  ["nothing that belongs to an earlier answer", "triggerNativeRegenerate", `<button id="earlier">Retry</button>${asked}`, []],
  ["nothing for another question", "triggerNativeRegenerate", '<div data-message-author-role="user">Hello</div><button id="first">Retry</button>', []],
])("presses %s", (_, job, html, buttons) => expect(run(job, html)).toEqual(buttons));

// No text and one picture make a length of 1; with 0 the tracker would go on waiting for an
// answer.
it("takes a picture without a word for an answer", () => {
  document.body.innerHTML = '<div data-message-author-role="assistant"><img alt="A logo" src="/logo.png"></div>';
  const { latestVisibleLength, latestHtml } = workInChatPage("readAnswer", chatPartsOf("chatgpt"), "");
  expect([latestVisibleLength, answerToMarkdown(latestHtml)]).toEqual([1, "[Picture: A logo]"]);
});

// Both titles would read as a block to detectBlockedWebAiTab, the first as a used-up limit, the
// second as a missing sign-in.
it("reads no title of an earlier conversation for what the page says", () => {
  document.body.innerHTML = '<nav><a href="/c/1">Daily limit reached message</a></nav><ul><li><a href="/c/2">Sign in to continue</a></li></ul><p>What can I help with?</p>';
  expect(workInChatPage("look", chatPartsOf("chatgpt"), "").pageText).toBe("What can I help with?");
});
