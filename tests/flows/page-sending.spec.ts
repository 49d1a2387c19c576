import { actAsModel as act, findAgent, runInPage, test } from "./agent-door.ts";
import { approvalCard } from "./chat-screen.ts";
import { expect } from "./studio.ts";

test("a page that talks to its site goes on doing so, and what the owner has denied stays undone", async ({ page, studio, model }) => {
  const looks: string[] = [];
  model.answerSecondLook = (asked) => {
    looks.push(asked);
    if (/delete 1|city=Austin/.test(asked)) return { asked: false, unasked: "that" };
    return { asked: true, reads: asked.includes("/alive") ? [Number(/(\d+)\. POST \S+alive/.exec(asked)?.[1])] : [] };
  };
  await studio.open(page);
  const agent = await findAgent(page);
  const card = approvalCard(page);
  const address = "http://tills.test/?view=payments&page=1";
  await act(agent, { tool: "navigate", url: address });
  await act(agent, { tool: "click", target: "Settings" });
  await new Promise((resolve) => setTimeout(resolve, 4000));
  const before = looks.length;
  // For the address, the settings and the first sign of life.
  expect(before).toBeLessThanOrEqual(3);
  expect(await act(agent, { tool: "click", target: "Filter" })).toContain("Filter is open");
  await new Promise((resolve) => setTimeout(resolve, 3500));
  expect(looks).toHaveLength(before);

  const tidying = act(agent, { tool: "click", target: "Tidy up" });
  await card.getByRole("button", { name: "No", exact: true }).click();
  expect(await tidying).toContain("The page may show it as done all the same");
  for (const step of [{ tool: "navigate", url: address }, { tool: "navigate", url: "http://tills.test/" }, { tool: "go_back" }, { tool: "open_tab", url: address }]) {
    await act(agent, step);
    expect(await runInPage(agent, "document.body.innerText")).toContain("has deleted 0 payments");
    await new Promise((resolve) => setTimeout(resolve, 1000));
  }
  await act(agent, { tool: "close_tab" });
  await act(agent, { tool: "navigate", url: address });
  expect(await runInPage(agent, "document.body.innerText")).toMatch(/has deleted 0 payments[^]*1 payment[^]*Connected/);

  // A link of this site leads to what another one does.
  const leaving = act(agent, { tool: "click", target: "Partner" });
  await expect(card).toContainText("booking.test/done");
  await card.getByRole("button", { name: "No", exact: true }).click();
  expect(await leaving).toContain("User denied permission");
});

test("an address that leads on to another site's deed is judged by where it leads, in the first tab as well", async ({ page, studio, model }) => {
  model.answerSecondLook = (asked) => ({ asked: !asked.includes("city=Austin"), unasked: "a room" });
  await studio.open(page);
  const agent = await findAgent(page);
  const card = approvalCard(page);
  for (const tool of ["navigate", "open_tab"]) {
    const opening = act(agent, { tool, url: "http://tills.test/partner" });
    await expect(card).toContainText("booking.test/done");
    await card.getByRole("button", { name: "No", exact: true }).click();
    expect(await opening).toContain("User denied permission");
  }
  expect(await act(agent, { tool: "navigate", url: "http://booking.test/" })).toContain("Book a room");
});
