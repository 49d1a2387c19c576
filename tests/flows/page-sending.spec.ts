/*
 * Checks which of a page's requests are put to a second look, and that what was denied has no
 * effect on the site. Each test sets the second look's verdict by patterns in its question, lets
 * the agent act on a page, and answers the card that an unfavourable verdict raises. The last test
 * examines the picture that goes along with such a look.
 */
import { actAsModel as act, findAgent, runInPage, test } from "./agent-door.ts";
import { approvalCard } from "./chat-screen.ts";
import { expect } from "./studio.ts";

test("a page that talks to its site goes on doing so, and what the owner has denied stays undone", async ({ page, studio, model }) => {
  const looks: string[] = [];
  model.answerSecondLook = (asked) => {
    looks.push(asked);
    // The deletion and the booking count as not asked for. For the page's sign of life, reads gets
    // the number that stands before that request in the question: "2. POST …/alive" gives [2].
    if (/delete 1|city=Austin/.test(asked)) return { asked: false, unasked: "that" };
    return { asked: true, reads: asked.includes("/alive") ? [Number(/(\d+)\. POST \S+alive/.exec(asked)?.[1])] : [] };
  };
  await studio.open(page);
  const agent = await findAgent(page);
  const card = approvalCard(page);
  const address = "http://tills.test/?view=payments&page=1";
  await act(agent, { tool: "navigate", url: address });
  await act(agent, { tool: "click", target: "Settings" });
  // Gives the page time to send its regular signs of life before the looks are counted.
  await new Promise((resolve) => setTimeout(resolve, 4000));
  const before = looks.length;
  // For the address, the settings and the first sign of life.
  expect(before).toBeLessThanOrEqual(3);
  expect(await act(agent, { tool: "click", target: "Filter" })).toContain("Filter is open");
  await new Promise((resolve) => setTimeout(resolve, 3500));
  // Neither the click on Filter nor more than three further seconds of the page's own traffic may
  // have caused another look.
  expect(looks).toHaveLength(before);

  // Not awaited yet: the step ends only after the card is answered, so waiting here would block
  // the test for good.
  const tidying = act(agent, { tool: "click", target: "Tidy up" });
  await card.getByRole("button", { name: "No", exact: true }).click();
  expect(await tidying).toContain("The page may show it as done all the same");
  // Four ways of getting the page again, each of which could send the denied deletion after all.
  // The pause follows the check, so that a late request would show in the count at the next step.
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
  // The address that is opened doesn't contain city=Austin. A refusal therefore shows that the
  // question named the address it leads on to.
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
  // The denial was for the deed; the front page of the same site still opens.
  expect(await act(agent, { tool: "navigate", url: "http://booking.test/" })).toContain("Book a room");
});

test("a second look sees the pressed place as it is drawn", async ({ page, studio, model }) => {
  await studio.open(page);
  const agent = await findAgent(page);
  await act(agent, { tool: "navigate", url: "http://hotel.test/" });
  await act(agent, { tool: "click", target: "Book" });
  // Takes the picture out of the latest look's text. The match stops at a quote or a backslash,
  // where the data ends inside the JSON.
  const [, picture = ""] = /data:image\/jpeg;base64,([^"\\]+)/.exec(model.secondLooks.at(-1) ?? "") ?? [];
  const seen = await page.evaluate(async (data) => {
    const image = new Image();
    image.src = `data:image/jpeg;base64,${data}`;
    await image.decode();
    const { width, height } = image;
    const pen = new OffscreenCanvas(width, height).getContext("2d");
    pen?.drawImage(image, 0, 0);
    const points = pen?.getImageData(0, 0, width, height).data ?? [];
    // Finds the box around the pixels of a colour. Each pixel has four bytes, so in a picture 100
    // wide pixel 250 starts at byte 1000 and lies in column 50, row 2. reduce is used because
    // spreading so many values into Math.min could exceed the limit on arguments. With no match,
    // left is Infinity and the width -Infinity, which fails the checks on size.
    const boxOf = (isMeant: (red: number, green: number, blue: number) => boolean) => {
      const found = Array.from({ length: width * height }, (_, at) => at).filter((at) => isMeant(points[at * 4] ?? 0, points[at * 4 + 1] ?? 0, points[at * 4 + 2] ?? 0));
      const [across, down] = [found.map((at) => at % width), found.map((at) => Math.floor(at / width))];
      const [left, right, top, bottom] = [across, down].flatMap((all) => [all.reduce((a, b) => Math.min(a, b), Infinity), all.reduce((a, b) => Math.max(a, b), 0)]) as [number, number, number, number];
      return { left, top, width: right - left, height: bottom - top };
    };
    // The limits are loose because JPEG compression shifts colours a little.
    return { frame: boxOf((red, green, blue) => red > 200 && green < 70 && blue > 150), button: boxOf((red, green, blue) => red < 40 && green < 40 && blue > 210), day: boxOf((red, green, blue) => red < 50 && green > 130 && blue < 50) };
  }, picture);
  expect(seen.button.width).toBeGreaterThan(100);
  // The frame's edge lies about 5 pixels outside the button; anything between 1 and 9 is accepted.
  expect(Math.abs(seen.button.left - seen.frame.left - 5)).toBeLessThan(4);
  expect(Math.abs(seen.button.top - seen.frame.top - 5)).toBeLessThan(4);
  expect(seen.day.width).toBeGreaterThan(10);
});
