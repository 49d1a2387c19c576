import { expect, test } from "vitest";
import { fitPage } from "./fit-page.ts";

test.each([
  { pane: [1300, 800], screen: 1, page: [1300, 800], density: 1 },
  { pane: [1300, 800], screen: 2, page: [1300, 800], density: 2 },
  // Desktop width in a narrow pane, and on a dense screen as many points as the pane has.
  { pane: [546, 700], screen: 1, page: [1024, 1313], density: 0.533 },
  { pane: [546, 700], screen: 2, page: [1092, 1400], density: 1 },
  { pane: [800, 600], screen: 2, page: [1067, 800], density: 1.5 },
  // On a phone, half as large is as small as text may get.
  { pane: [390, 700], screen: 3, page: [780, 1400], density: 1.5 },
])("a pane of $pane on a screen of density $screen shows a page of $page", ({ pane, screen, page, density }) => {
  const [width = 0, height = 0] = pane;
  const fitted = fitPage({ width, height }, screen);
  expect([fitted.width, fitted.height]).toEqual(page);
  expect(fitted.density).toBeCloseTo(density, 2);
  expect(fitted.width * fitted.scale).toBeCloseTo(width);
});
