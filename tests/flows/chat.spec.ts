/*
 * Follows prompts through the chat with a scripted model and breaks the path at different points:
 * by Stop, by a refused key, by a reload in the middle of a task, and by a host that is killed.
 * The replies are used up in the order they were queued, so a request too many or too few shows as
 * the wrong answer on the screen. The last test needs no model: it writes a long chat straight to
 * the host and scrolls through it.
 */
import { callHost } from "./call-host.ts";
import { composer, messages, scrollUpTo, send } from "./chat-screen.ts";
import { expect, lastRequest, test } from "./studio-with-model.ts";

test("a prompt is answered, and a page is worked in until the task is done", async ({ page, studio, model }) => {
  // The first reply answers the first prompt. The other three belong to the second one: two steps
  // with an action, after each of which the model is asked again, and a last reply without an
  // action, which ends the task.
  model
    .say("Good morning. What shall we do?")
    .say('I open the shop.\n<vyra_action>{"tool":"navigate","url":"http://shop.test/"}</vyra_action>')
    .say('<vyra_action>{"tool":"read_page"}</vyra_action>')
    .say("The shop sells **tea**.");
  await studio.open(page);
  await send(page, "Good morning!");
  await expect(messages(page).getByText("What shall we do?")).toBeVisible();

  await send(page, "Open shop.test and tell me what it sells");
  await expect(messages(page).getByText("The shop sells tea.")).toBeVisible();
  expect(lastRequest(model)).toContain("VIRTUAL SCREEN OBSERVATION");

  await page.reload();
  await expect(messages(page).getByText("The shop sells tea.")).toBeVisible();
});

test("Stop ends a reply, the next prompt starts clean, and a refused key is said plainly", async ({ page, studio, model }) => {
  const long = Array.from({ length: 400 }, (_, index) => `word${index}`).join(" ");
  // The pauses keep the reply running while the next prompt is sent and Stop is pressed.
  model.say(long, { pauseMs: 50 }).say("Here I am.").fail(401, "Incorrect API key provided.");
  await studio.open(page);
  await send(page, "Tell me a very long story");
  await expect(messages(page).getByText("word5")).toBeVisible();
  await send(page, "And then?");
  await expect(page.getByText("And then?")).toBeVisible();
  await page.getByRole("button", { name: "Stop" }).click();
  await expect(page.getByRole("button", { name: "Stop" })).toBeHidden();
  // The second prompt was waiting for its turn. Stop must not send it but give it back to the
  // owner.
  await expect(composer(page)).toHaveValue("And then?");

  // send() fills the composer and so replaces the prompt that came back. The model gets this
  // question alone.
  await send(page, "Are you there?");
  await expect(messages(page).getByText("Here I am.")).toBeVisible();
  // The last word of the story: had the stopped reply gone on in the background, it would stand
  // here by now.
  await expect(messages(page).getByText("word399")).toBeHidden();
  await send(page, "One more");
  await expect(messages(page).getByText("Incorrect API key provided.")).toBeVisible();
});

test("a task that a crash cut off goes on from where it was", async ({ page, studio, model }) => {
  model
    .say('<vyra_action>{"tool":"navigate","url":"http://shop.test/"}</vyra_action>')
    .say("Now I am thinking about it for a long time indeed", { pauseMs: 5000 });
  await studio.open(page);
  await send(page, "Open shop.test and count the products");
  // Two requests mean that the first step is done and the model is busy with the second, so the
  // reload cuts the task off exactly there.
  await expect.poll(() => model.requests.length).toBe(2);
  await send(page, "Then close it");
  await composer(page).fill("And thank");
  await page.reload();
  // The waiting prompt and the unfinished draft come back together, in the order they were written
  // and with an empty line between them.
  await expect(composer(page)).toHaveValue("Then close it\n\nAnd thank");

  model.say("There are four products.");
  await page.getByRole("button", { name: "Go on" }).click();
  await expect(messages(page).getByText("There are four products.")).toBeVisible();
  const resumed = lastRequest(model);
  // The step that was done isn't repeated, and the request still carries what the owner asked for
  // at first.
  expect(resumed).toContain("RESUME FROM STEP 2");
  expect(resumed).toContain("count the products");
  await page.reload();
  await expect(messages(page).getByText("There are four products.")).toBeVisible();
  await expect(page.getByText("cut off")).toBeHidden();
});

test("the first prompt is answered also when the host was gone while the page still loaded", async ({ page, studio, model }) => {
  model.say("There are three clients.");
  await studio.open(page);
  // The callback runs while the host is gone and so sets how long that lasts: 300 milliseconds
  // here.
  await studio.restart("SIGKILL", () => page.waitForTimeout(300));
  await send(page, "Count the clients");
  await expect(messages(page).getByText("There are three clients.")).toBeVisible();
});

test("a task outlasts the host: it waits, can be stopped meanwhile, and goes on by itself", async ({ page, studio, model }) => {
  let think = () => {};
  // Holds the second reply back until think() is called. That happens when the host is already
  // dead, so the reply has nobody to take it and the step must be asked for again.
  const thinksUntil = new Promise<void>((resolve) => (think = resolve));
  model
    .say('<vyra_action>{"tool":"navigate","url":"http://shop.test/"}</vyra_action>')
    .say("Lost on its way.", { thinksUntil })
    .say('<vyra_action>{"tool":"read_page"}</vyra_action>')
    .say("There are four products.");
  await studio.open(page);
  await send(page, "Open shop.test and count the products");
  await expect.poll(() => model.requests.length).toBe(2);
  const waits = messages(page).getByText("The connection is gone");
  await studio.restart("SIGKILL", async () => {
    think();
    await expect(waits).toBeVisible();
  });
  // No button is pressed here: the task has to find the host again and use the two remaining
  // replies by itself.
  await expect(messages(page).getByText("There are four products.")).toBeVisible();
  expect(lastRequest(model)).toContain("[LIVE PAGE SNAPSHOT]");

  // One reply for two prompts. The stopped one must not use it up, or the question after it would
  // stay without an answer.
  model.say("Here I am.");
  await studio.restart("SIGKILL", async () => {
    await send(page, "Count them again");
    await expect(waits).toBeVisible();
    await page.getByRole("button", { name: "Stop" }).click();
    await expect(waits).toBeHidden();
    await send(page, "Are you there?");
  });
  await expect(messages(page).getByText("Here I am.")).toBeVisible();
});

test("scrolling up leads back to the first message in the archive, and nothing jumps on the way", async ({ page, studio }) => {
  // Sixty messages of nearly 900 letters, so that a few of them fill the screen. The last eight,
  // 52 to 59, are saved with the session, and the 52 before them go to the archive, in line with
  // coldMessageCount.
  const all = Array.from({ length: 60 }, (_, number) => {
    const role = number % 2 ? "assistant" : "user";
    return { id: `m${number}`, role, content: `Message ${number}. ${"And so on. ".repeat(80)}`, timestamp: number };
  });
  const chat = { id: "old", title: "Old", botId: "", createdAt: 1, updatedAt: 1, provider: "", model: "", coldMessageCount: 52 };
  await studio.open(page);
  await callHost(page, "chatArchiveSaveSessions", [{ ...chat, messages: all.slice(52) }]);
  await callHost(page, "chatColdAppend", { sessionId: "old", messages: all.slice(0, 52), capsules: [] });
  await page.reload();
  await expect(messages(page).getByText("Message 59.")).toBeVisible();

  await messages(page).hover();
  await page.mouse.wheel(0, -100_000);
  // Message 51 is the newest one in the archive. It has to be added above while message 52 stays
  // in view, which shows that the loading doesn't move what the owner is reading.
  await expect(messages(page).getByText("Message 51.")).toBeAttached();
  await expect(messages(page).getByText("Message 52.")).toBeInViewport();

  await scrollUpTo(page, "Message 0.");
  // Exactly sixty: no message was lost or added twice where one loaded part meets the next.
  await expect(messages(page).getByText(/^Message \d+\./)).toHaveCount(60);
  await expect(page.getByRole("button", { name: "Show earlier messages" })).toBeHidden();
});
