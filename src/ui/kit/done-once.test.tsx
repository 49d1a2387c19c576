// @vitest-environment happy-dom
import { act, useState } from "react";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { Button } from "./controls/Button.tsx";
import { Form } from "./fields/Form.tsx";
import { KitRoot } from "./KitRoot.tsx";
import { DialogForm, FormDialog } from "./overlays/FormDialog.tsx";

/**
 * Made afresh for each test. What is to outlast a test has to sit outside it, as `place` does.
 */
let root: Root;
/**
 * One container for all tests. It has to be in the document, because dialogs are looked up there
 * and not in here.
 */
const place = document.body.appendChild(document.createElement("div"));

beforeEach(() => {
  vi.stubGlobal("IS_REACT_ACT_ENVIRONMENT", true);
  // Comes before the first render, so that waiting times the components set run on a clock that
  // stands still until a test advances it.
  vi.useFakeTimers();
  root = createRoot(place);
});

afterEach(async () => {
  // Inside `act`, so that effects have cleaned up before the real timers come back.
  await act(async () => root.unmount());
  vi.useRealTimers();
});

/**
 * A second call within a test updates the same tree instead of mounting a new one. A `Button` at
 * the same place therefore keeps its state and only gets new props.
 */
const draw = (screen: React.ReactNode) => act(async () => root.render(<KitRoot>{screen}</KitRoot>));
/**
 * Looks again at each call, since a click may have removed or renamed buttons. The order is that
 * of the document.
 */
const buttons = () => [...place.querySelectorAll("button")];
/** `detail` counts the clicks that came quickly in one place. */
const click = (button = buttons()[0], detail = 1) =>
  act(async () => {
    // Both events have to bubble, because React listens at the root's container and not at the
    // button.
    for (const type of ["mousedown", "click"]) button?.dispatchEvent(new MouseEvent(type, { bubbles: true, cancelable: true, detail }));
  });

it("starts nothing twice while its work runs, and holds back no button for another one's work", async () => {
  // Holds the end of each run in the order of the calls, so `ends[0]` finishes "start". The others
  // stay pending.
  const ends: (() => void)[] = [];
  const run = vi.fn((_name: string) => new Promise<void>((resolve) => ends.push(resolve)));
  function Player() {
    const [isOn, setIsOn] = useState(false);
    return isOn
      ? <Button onClick={() => run("stop")}>Stop</Button>
      : <Button onClick={() => run("start").then(() => setIsOn(true))}>Start</Button>;
  }
  await draw(<Player />);
  await click();
  // Falls while "start" is still pending, so it must not reach `run`.
  await click();
  expect(run.mock.calls).toEqual([["start"]]);
  await act(async () => ends[0]?.());
  // Stop now stands where Start stood, in the same `Button`. Its click has to count, as the run
  // before it has ended.
  await click();
  expect(run.mock.calls).toEqual([["start"], ["stop"]]);

  await draw(<Form onSubmit={() => run("save")} />);
  for (const _ of [1, 2]) await submit();
  // Skips "start" and "stop": of two submits, one "save" is left.
  expect(run.mock.calls.slice(2)).toEqual([["save"]]);
});

/**
 * Takes the first form in the whole document, so it also finds one that a dialog has put outside
 * `place`.
 */
const submit = () => act(async () => void document.querySelector("form")?.dispatchEvent(new Event("submit", { bubbles: true, cancelable: true })));

// React passes events up the component tree, even out of a dialog, so the outer form hears of this
// submit as well. Only the inner handler may run.
it("submits no form because of another that stands in a dialog which it opens", async () => {
  const [ask, saveKey] = [vi.fn(), vi.fn()];
  await draw(<Form onSubmit={ask}><FormDialog isOpen title="Key" submitLabel="Save" onClose={() => {}}><DialogForm onSubmit={saveKey}>Key</DialogForm></FormDialog></Form>);
  await act(async () => void document.querySelector("[role=dialog] form")?.dispatchEvent(new Event("submit", { bubbles: true, cancelable: true })));
  expect([saveKey.mock.calls.length, ask.mock.calls.length]).toEqual([1, 0]);
});

it.each([
  ["form", (save: () => unknown) => <Form onSubmit={save}><Button>Help</Button><Button type="submit">Save</Button></Form>],
  ["dialog", (save: () => unknown) => <FormDialog isOpen title="Tea" submitLabel="Save" onClose={() => {}}><DialogForm onSubmit={save}>Name</DialogForm></FormDialog>],
])("while what a %s has sent still runs, its submit button shows it", async (_place, screen) => {
  // Does nothing until the screen calls its `save`, which puts the promise's own `resolve` here.
  let end = () => {};
  await draw(screen(() => new Promise<void>((resolve) => (end = resolve))));
  // In the form case this also shows that Help, which submits nothing, isn't marked as busy.
  const busy = () => [...document.querySelectorAll("button[aria-busy]")].map(({ textContent }) => textContent);
  await submit();
  expect(busy()).toEqual(["Save"]);
  await act(async () => end());
  expect(busy()).toEqual([]);
});

// Each click comes at the very moment its request appears. The button has stood for 500 ms when
// the second request arrives, yet the wait begins anew. Only the click after another 500 ms
// counts, and it answers "Delete the folder".
it("takes no yes before the request can have been read", async () => {
  const approve = vi.fn();
  for (const request of ["Send the letter", "Delete the folder"]) {
    await draw(<Button answers={request} onClick={() => approve(request)}>Approve</Button>);
    await click();
    await act(async () => vi.advanceTimersByTime(500));
  }
  expect(approve).not.toHaveBeenCalled();
  await click();
  expect(approve.mock.calls).toEqual([["Delete the folder"]]);
});

it("takes a double click for one wish, and Enter held down for one press", async () => {
  function Rows() {
    const [rows, setRows] = useState(["a", "b", "c"]);
    const [isOn, setIsOn] = useState(false);
    return (
      <>
        {rows.map((row) => <Button key={row} onClick={() => setRows(rows.filter((other) => other !== row))}>{row}</Button>)}
        <Button onClick={() => setIsOn(!isOn)}>{isOn ? "Stop" : "Start"}</Button>
      </>
    );
  }
  const names = () => buttons().map(({ textContent }) => textContent).join(" ");
  await draw(<Rows />);
  await click();
  // The row "b" has moved under the pointer by now. As the second half of a double click, with
  // `detail` 2, this must not remove it.
  await click(buttons()[0], 2);
  expect(names()).toBe("b c Start");
  await click(buttons()[2]);
  await click(buttons()[2], 2);
  expect(names()).toBe("b c Stop");
  await click(buttons()[2]);
  await click(buttons()[2], 2);
  // A single click still works right after an ignored one: it removes "b" and leaves "c Start".
  await click();
  expect(names()).toBe("c Start");

  // Has to be cancelable, or `defaultPrevented` would stay false whatever the button does.
  const held = new KeyboardEvent("keydown", { key: "Enter", repeat: true, bubbles: true, cancelable: true });
  buttons()[0]?.dispatchEvent(held);
  expect(held.defaultPrevented).toBe(true);
});
