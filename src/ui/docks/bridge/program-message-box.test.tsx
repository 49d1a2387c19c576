// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import * as Tooltip from "radix-ui/tooltip";
import { expect, it, vi } from "vitest";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { takeBridgeUpdate } from "#agent/ide-bridge/bridge-state.ts";
import { ProgramMessageBox } from "./ProgramMessageBox.tsx";

/** On screen is the tea shop. */
vi.mock("../../chat/cards/use-other-project.ts", () => ({ useOtherProject: (folder = "") => folder.replace(/^\/(?:tea)?/, "") }));

// A draft belongs to the question that was shown when it was begun. The first is begun under /oak
// and sent under /tea, and must still go to /oak. The second is begun under /tea, the project on
// screen, and goes out without a path, though /oak is shown by then.
it("sends an answer to the company whose program has asked, whatever is on screen and comes while he writes", async () => {
  // React expects this flag wherever act is used, and warns without it.
  vi.stubGlobal("IS_REACT_ACT_ENVIRONMENT", true);
  const program = { id: "p", platform: "cursor", label: "Cursor", addedAt: 1, lastSeenAt: 1, isConnected: true, projectPath: "/tea", openFolders: ["/oak"] };
  takeBridgeUpdate(dockedBrowserAgent, { programs: [program] });
  const onSend = vi.fn(async () => true);
  const place = document.body.appendChild(document.createElement("div"));
  const root = createRoot(place);
  const show = (projectPath: string) => act(() => root.render(
    <Tooltip.Provider><ProgramMessageBox platformId="cursor" name="Cursor" answered={{ projectPath } as never} onSend={onSend} /></Tooltip.Provider>,
  ));
  const field = () => place.querySelector("textarea") as HTMLTextAreaElement;
  const write = (text: string) => act(() => {
    // React puts a value setter of its own on the element to notice changes. Setting the text
    // through the prototype goes past it, so the input event counts as a real change.
    Object.getOwnPropertyDescriptor(HTMLTextAreaElement.prototype, "value")?.set?.call(field(), text);
    field().dispatchEvent(new Event("input", { bubbles: true }));
  });
  // Unlike submit(), requestSubmit() fires the submit event that a form's handler hears.
  const send = () => act(async () => place.querySelector("form")?.requestSubmit());

  await show("/oak");
  await write("Only those of 2023");
  await show("/tea");
  await send();
  await write("Make it green");
  await show("/oak");
  await send();
  expect(onSend.mock.calls).toEqual([["Only those of 2023", { projectPath: "/oak" }], ["Make it green", {}]]);
  // Nobody is there for that one any more.
  await act(() => takeBridgeUpdate(dockedBrowserAgent, { programs: [{ ...program, openFolders: [] }] }));
  // /oak is still the project shown, but no program has it open now, so the answer goes out
  // without a path.
  await write("Yes");
  await send();
  expect(onSend.mock.lastCall).toEqual(["Yes", {}]);
  await act(() => root.unmount());
});
