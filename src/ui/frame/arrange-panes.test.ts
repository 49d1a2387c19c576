/*
 * Checks `arrangePanes` by its results alone: on which side the dock stands, how wide it gets, and
 * that the chat keeps its room. Each case names only the layout fields that differ from a common
 * start, and the viewport follows from the width.
 */
import { describe, expect, it } from "vitest";
import { arrangePanes } from "./arrange-panes.ts";
import type { FrameLayout } from "./frame-layout.ts";

const untouched: FrameLayout = {
  hasSidebar: true,
  dockMode: "compact",
  dockPlace: "compact",
  isPaneSwapped: false,
  isSidebarCollapsed: false,
  sidebarWidth: 300,
  dockWidth: null,
  inlineDockHeight: null,
  isSidebarSheetOpen: false,
  phoneTab: "chat", isProjectsScreenOpen: false,
};

function arrange(width: number, layout: Partial<FrameLayout> = {}, height = 800) {
  const viewport = width < 768 ? "phone" : width < 1100 ? "tablet" : "desktop";
  return arrangePanes({ ...untouched, ...layout }, viewport, { width, height });
}

describe("the dock", () => {
  // The widths stand in pairs around the limits: 767 and 768 for the phone, 919 and 920 for room
  // beside the chat.
  it.each<[number, Partial<FrameLayout>, string]>([
    [767, {}, "over"],
    [768, {}, "above"],
    [919, { isPaneSwapped: true }, "above"],
    [920, {}, "right"],
    [1440, { isPaneSwapped: true }, "left"],
    [1440, { dockMode: "inline_chat", dockPlace: "inline_chat" }, "above"],
    [1440, { dockMode: "fullscreen" }, "over"],
    [1440, { dockMode: "closed" }, "right"],
  ])("in a window %i wide, with %o, stands %s", (width, layout, side) => {
    expect(arrange(width, layout).dockSide).toBe(side);
  });

  it("isn't squeezed above the chat of a phone that lies on its side", () => {
    expect(arrange(844, {}, 390).dockSide).toBe("over");
    // Wide enough for a dock beside the chat but only 430 high, so "inline_chat" gives way to the
    // right side.
    expect(arrange(932, { dockPlace: "inline_chat" }, 430).dockSide).toBe("right");
  });

  it("takes its share of the window, unless the owner dragged it", () => {
    expect(arrange(1600).dockWidth.size).toBe(800);
    // Half the window would be 720, but 1440 - 300 for the sidebar - 440 for the chat leaves 700.
    expect(arrange(1440).dockWidth.size).toBe(700);
    // Here 1200 - 300 - 440 = 460 just beats 38% of the window, which is 456.
    expect(arrange(1200).dockWidth.size).toBe(460);
    expect(arrange(1600, { dockPlace: "expanded" }).dockWidth.size).toBe(928);
    expect(arrange(1600, { dockWidth: 500 }).dockWidth.size).toBe(500);
  });
});

it("leaves the chat its room in every window, whatever was dragged in a larger one", () => {
  // The tightest desktop case is 1100: the sidebar is cut to 360, which leaves exactly 380 for the
  // dock and 360 for the chat.
  for (let width = 920; width < 3000; width += 20) {
    const { sidebarWidth, dockWidth } = arrange(width, { sidebarWidth: 460, dockWidth: 4000 });
    expect(width - sidebarWidth.size - dockWidth.size).toBeGreaterThanOrEqual(360);
    expect(dockWidth.size).toBeGreaterThanOrEqual(380);
  }
});
