import { createElement, useLayoutEffect, type ReactNode } from "react";
import { createRoot } from "react-dom/client";
import Markdown from "react-markdown";
import remarkGfm from "remark-gfm";
import { Streamdown } from "streamdown";
import { MarkdownView } from "../../src/ui/chat/markdown/MarkdownView.tsx";
import "./reply-page.css";

const drawers = {
  ours: (content: string) => createElement(MarkdownView, { content }),
  "react-markdown": (content: string) => createElement(Markdown, { remarkPlugins: [remarkGfm] }, content),
  streamdown: (content: string) => createElement(Streamdown, null, content),
};
export type Drawer = keyof typeof drawers;

declare global {
  interface Window {
    /** Shows a reply as it grows piece by piece, each of them for a picture, in a list that stays at its end. */
    drawReply(drawer: Drawer, pieces: readonly string[]): Promise<void>;
  }
}

window.drawReply = async (drawer, pieces) => {
  const root = createRoot(document.querySelector("#root") ?? document.body);
  let reply = "";
  for (const piece of pieces) {
    reply += piece;
    root.render(createElement(AtItsEnd, null, drawers[drawer](reply)));
    // By the clock, whoever falls behind would draw less and seem the faster for it.
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
  }
  const isWhole = document.body.textContent.trimEnd().endsWith("The end.");
  root.unmount();
  if (!isWhole) throw new Error(`${drawer} has not drawn the whole reply.`);
};

function AtItsEnd({ children }: { children?: ReactNode }) {
  useLayoutEffect(() => {
    const list = document.querySelector("#list");
    if (list) list.scrollTop = list.scrollHeight;
  });
  return createElement("div", { id: "list", style: { height: "100vh", overflow: "auto", background: "black" } }, children);
}
