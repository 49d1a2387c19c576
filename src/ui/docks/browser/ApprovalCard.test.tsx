// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, it } from "vitest";
import { dockedBrowserAgent } from "#agent/browser/core/docked-browser-agent.ts";
import { ApprovalCard } from "./ApprovalCard.tsx";

it("takes no part of what would be typed for the reason why the owner is asked", async () => {
  Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
  const place = document.body.appendChild(document.createElement("div"));
  const root = createRoot(place);
  await act(async () => root.render(<ApprovalCard />));
  const letter = 'Type "Dear Ann,\n\nplease pay." into "Letter"';
  for (const reason of ["", "You have not asked for this: a letter"]) {
    const stopped = new AbortController();
    await act(async () => void dockedBrowserAgent.requestMandatoryApproval({ tool: "type" }, letter, stopped.signal, { isAboutPage: false, reason }));
    expect([...place.querySelectorAll("p")].map(({ textContent }) => textContent)).toEqual([letter, reason].filter(Boolean));
    await act(async () => stopped.abort());
  }
  await act(async () => root.unmount());
});
