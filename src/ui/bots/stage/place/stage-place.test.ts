// @vitest-environment happy-dom
import { expect, it } from "vitest";
import { arrangePanes } from "../../../frame/arrange-panes.ts";
import { frameLayout } from "../../../frame/frame-layout.ts";
import { floatingPlace, roomInSidebar, stagePlace } from "./stage-place.ts";

// The stage must stand either right of the sidebar or below the end of its list. At the starting
// size of 240, room in the sidebar needs a height of 720, so the window of 600 has to take the
// place over the chat.
it.each([{ width: 1440, height: 900 }, { width: 1440, height: 600 }, { width: 900, height: 900 }])("floats over no chat of the list in a window of %j", (window) => {
  Object.assign(globalThis, { innerWidth: window.width, innerHeight: window.height });
  stagePlace.put("window");
  const panes = arrangePanes(frameLayout.getState(), window.width < 1100 ? "tablet" : "desktop", window);
  const { x, y } = floatingPlace(stagePlace.getState(), panes);
  const listEnds = window.height - roomInSidebar(stagePlace.getState(), panes);
  expect(x >= panes.sidebarWidth.size || y >= listEnds).toBe(true);
});
