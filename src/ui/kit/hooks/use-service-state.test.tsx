// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, it } from "vitest";
import { observable } from "#platform/state/observable.ts";
import { useServiceState } from "./use-service-state.ts";

// React looks for this flag to know that a test runs; without it, `act` warns that the environment
// isn't set up for it.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

interface Chat {
  id: number;
  isOpen: boolean;
}

it("draws again only when the selected part changes", async () => {
  const service = observable({ chats: [{ id: 1, isOpen: true }, { id: 2, isOpen: false }] as Chat[], draft: "" });
  const drawn: string[] = [];

  function OpenChats({ isOpen }: { isOpen: boolean }) {
    // Builds a new list on every call, as selectors do.
    const chats = useServiceState(service, (state) => state.chats.filter((chat) => chat.isOpen === isOpen));
    drawn.push(chats.map((chat) => chat.id).join());
    return null;
  }

  const root = createRoot(document.createElement("div"));
  await act(async () => root.render(<OpenChats isOpen />));
  // Only `draft` changes here. The filter still builds a new list, but its one member is the same
  // object as before, so the hook gives back the list it already had and nothing is drawn.
  await act(async () => service.update((state) => ({ ...state, draft: "Hello" })));
  expect(drawn).toEqual(["1"]);

  // Chat 1 is the same object as before, but the list grows from one member to two, so it counts
  // as changed.
  await act(async () => service.update((state) => ({ ...state, chats: [...state.chats, { id: 3, isOpen: true }] })));
  expect(drawn).toEqual(["1", "1,3"]);

  // The service stands still here. The new prop makes a new selector, and the same drawing already
  // uses it: "2" comes once, with no stale "1,3" before it.
  await act(async () => root.render(<OpenChats isOpen={false} />));
  expect(drawn).toEqual(["1", "1,3", "2"]);

  await act(async () => root.unmount());
  // Nobody listens any more, so the emptied list must not add a fourth drawing.
  service.update({ chats: [], draft: "" });
  expect(drawn).toHaveLength(3);
});
