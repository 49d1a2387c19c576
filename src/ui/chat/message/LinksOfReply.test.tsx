// @vitest-environment happy-dom
import { act } from "react";
import { createRoot } from "react-dom/client";
import { expect, it, vi } from "vitest";
import { LinksOfReply } from "./LinksOfReply.tsx";

// Tells React that this environment supports act; without it, React warns about updates made under
// act.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

it("shows where a link leads before it opens, where nobody has checked that", async () => {
  const opened = vi.fn();
  const place = document.body.appendChild(document.createElement("div"));
  // The checked link has https and the first link below http: the two must count as the same
  // address. The second link, with its longer path, is in no list.
  const message = { id: "m", role: "assistant" as const, content: "", timestamp: 0, checkedLinks: ["https://shop.test/orders/7"] };
  // The handler records only clicks that the capturing check lets through, and preventDefault
  // keeps the test page from navigating.
  const links = ["http://shop.test/orders/7", "http://shop.test/orders/7/delete"].map((href) => (
    <a key={href} href={href} onClick={(event) => { event.preventDefault(); opened(href); }}>Look</a>
  ));
  await act(async () => createRoot(place).render(<LinksOfReply message={message}>{links}</LinksOfReply>));
  for (const link of place.querySelectorAll("a")) await act(async () => link.click());
  expect(opened.mock.calls).toEqual([["http://shop.test/orders/7"]]);
  // The dialog is loaded lazily, so its text may come only some time after the click.
  await vi.waitFor(() => expect(document.body.textContent).toContain("http://shop.test/orders/7/delete"));
  const open = [...document.querySelectorAll("button")].find(({ textContent }) => textContent === "Open");
  // Confirming clicks the same link again, so the address reaches its own handler this time.
  await act(async () => open?.click());
  expect(opened).toHaveBeenLastCalledWith("http://shop.test/orders/7/delete");
});
