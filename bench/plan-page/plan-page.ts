/*
 * Gives the bench one function in the page, which draws a plan with the chosen drawer and times
 * its opening and a later change. Both go through the same React root, so the second time is that
 * of an update and not of a new start.
 */
import { createElement } from "react";
import { createRoot, type Root } from "react-dom/client";
import Markdown from "react-markdown";
import remarkGfm from "remark-gfm";
import "../../src/ui/kit/theme.css";
import { PlanText } from "../../src/ui/plans/text/PlanText.tsx";

const drawers = {
  // The handlers do nothing; they are there because the component takes them.
  ours: (markdown: string) => createElement(PlanText, { markdown, onToggleStep: async () => {}, onOpenFile: () => {} }),
  "react-markdown": (markdown: string) => createElement(Markdown, { remarkPlugins: [remarkGfm] }, markdown),
};
export type Drawer = keyof typeof drawers;

declare global {
  interface Window {
    /** Opens a plan, then shows another state of it. Tells how long each took to be on screen, in milliseconds. */
    drawPlan(drawer: Drawer, markdown: string, changed: string): Promise<{ opening: number; change: number }>;
  }
}

window.drawPlan = async (drawer, markdown, changed) => {
  const place = document.body.appendChild(document.createElement("div"));
  const root = createRoot(place);
  const opening = await timeToPicture(root, drawers[drawer](markdown));
  // The first picture may show only part of the plan. The change is timed once the last words are
  // there and a pause has let remaining work end.
  while (!place.textContent.includes("The end.")) await new Promise((resolve) => setTimeout(resolve, 50));
  await new Promise((resolve) => setTimeout(resolve, 300));
  const change = await timeToPicture(root, drawers[drawer](changed));
  root.unmount();
  place.remove();
  return { opening, change };
};

async function timeToPicture(root: Root, plan: ReturnType<typeof createElement>): Promise<number> {
  const start = performance.now();
  root.render(plan);
  // A frame callback runs before its picture is drawn. The message it posts is handled as a task
  // of its own after that, so the time takes in layout and painting.
  await new Promise((resolve) => {
    const afterPicture = new MessageChannel();
    afterPicture.port1.onmessage = resolve;
    requestAnimationFrame(() => afterPicture.port2.postMessage(null));
  });
  return performance.now() - start;
}
