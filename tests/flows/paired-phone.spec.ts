/*
 * Runs the studio and a paired phone side by side and checks that both show the same chats, plans
 * and projects. Besides the studio's page, the tests get a phone through a fixture or start one
 * themselves. connect pairs the two with a code read off the studio's settings, and has to come
 * before anything is done on the phone. Model answers are queued ahead of the message or tap that
 * needs them, no matter which of the two devices it comes from.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "@playwright/test";
import { CodingProgram } from "../world/coding-program.ts";
import { copyProject } from "../world/projects/copy-project.ts";
import { startRelay } from "../world/relay.ts";
import { approvalCard, attachments, composer, messages, send, waitForReply } from "./chat-screen.ts";
import { connectProgram } from "./connect-program.ts";
import { openDockTab, openProject } from "./open-project.ts";
import { startPhone, type Phone } from "./phone.ts";
import { expect, lastRequest, replyWith, test as studioTest } from "./studio-with-model.ts";

/**
 * The phone is started against this studio's door before the test body and closed after it, so a
 * test that takes the fixture doesn't close it itself.
 */
const test = studioTest.extend<{ phone: Phone }>({
  phone: async ({ studio }, provide) => {
    const phone = await startPhone(studio.doorAddress);
    await provide(phone);
    await phone.close();
  },
});

async function openDevices(page: Page): Promise<void> {
  await page.getByRole("button", { name: "Settings" }).click();
  await page.getByRole("tab", { name: "Devices" }).click();
}

/**
 * Pairs the phone as the owner would: the studio shows the code, the phone types it in. The
 * composer appearing on the phone is the sign that the pairing is through, so steps after this can
 * use it at once.
 */
async function connect(page: Page, { page: phone, at }: Phone): Promise<void> {
  await openDevices(page);
  await page.getByRole("button", { name: "Connect a device" }).click();
  // The anchors make the pattern match an element that holds nothing but the code, in the form
  // "123 456".
  const code = await page.getByText(/^\d{3} \d{3}$/).innerText();
  await phone.goto(at("/pair"));
  await phone.getByRole("textbox", { name: "Code" }).fill(code);
  await phone.getByRole("button", { name: "Connect" }).click();
  await expect(composer(phone)).toBeVisible();
}

const tab = (page: Page, name: string | RegExp) => page.getByRole("navigation", { name: "Mobile Navigation" }).getByRole("button", { name });
/**
 * Pictures are taken only when PICTURES names a folder; otherwise look does nothing. They are for
 * people to look at, and nothing in the tests compares them.
 */
const picture = (name: string) => (process.env["PICTURES"] ? { path: `${process.env["PICTURES"]}/${name}.png` } : null);
const look = async (page: Page, name: string) => {
  const to = picture(name);
  if (to) await page.screenshot(to);
};

test("at a customer's door, the owner sees what his computer does, reads its plan and lets it begin", async ({ page, phone: device, studio, model }) => {
  const phone = device.page;
  await studio.open(page);
  await openProject(page, copyProject("router-shop", join(studio.projectsFolder, "shop")));
  await connect(page, device);
  await look(phone, "1-chat");
  await tab(phone, "Map").click();
  await expect(phone.getByRole("article").filter({ hasText: "/cart" })).toContainText("CODING 67%");
  await look(phone, "2-map");

  model.say(replyWith({ tool: "upsert_plan_artifact", content: "# Payroll\n\nMove the payroll.\n\n- [ ] Ask the accountant\n- [ ] Move it" }));
  await send(page, "Plan how to move the payroll, and do it");
  // The plan has to be waiting before the phone is turned to Bots, where its approval is then
  // expected.
  await expect(messages(page)).toContainText("waits for your approval");
  await tab(phone, "Bots").click();
  await expect(phone.getByText("“Payroll” waits for your yes.")).toBeVisible();
  await look(phone, "3-bots");
  await phone.getByRole("button", { name: "Look", exact: true }).click();
  await look(phone, "4-plan");
  await phone.getByRole("button", { name: "Payroll" }).click();
  await expect(phone.getByRole("dialog", { name: "Payroll" })).toContainText("Ask the accountant");
  await look(phone, "5-plan-read");
  // The approval on the phone sets the computer to work, so both the step and the closing words
  // are queued before the tap. The visit to clients.test gives the later cockpit view a page at
  // work.
  model.say(replyWith({ tool: "navigate", url: "http://clients.test/" })).say("The accountant agrees.");
  await phone.getByRole("dialog").getByRole("button", { name: "Yes, begin" }).click();
  await waitForReply(page, "The accountant agrees.");
  // Approved in the plan's dialog, the question must also be gone from the list behind it.
  await expect(phone.getByText("May your computer carry out this plan?")).toBeHidden();

  await phone.getByRole("button", { name: "Read" }).click();
  await waitForReply(phone, "The accountant agrees.");
  // The file is asked for on the phone and written on the computer. The reply is awaited in the
  // studio's window, and the button for looking at the page on the phone.
  model.say(replyWith({ tool: "write_code_file", filePath: "date.html", content: "<h1>June 1</h1>" })).say("It is noted.");
  await send(phone, "Note June 1 in date.html");
  await waitForReply(page, "It is noted.");
  await messages(phone).getByRole("button", { name: "Look at it" }).click();
  await expect(phone.getByRole("img", { name: "The page as your customers will see it" })).toBeVisible();
  await look(phone, "6-page");
  await phone.getByRole("button", { name: "Close" }).click();
  await tab(phone, "Open Oriwen Driving Nebula Cockpit").click();
  await expect(phone.getByRole("img", { name: "The page at work" })).toBeVisible();
  await look(phone, "7-cockpit");
  await tab(phone, "System").click();
  await expect(phone.getByText("Home PC Online")).toBeVisible();
  await look(phone, "8-system");

  // Whoever has the phone sees nothing more, and decides nothing.
  await page.getByRole("button", { name: "Take back", exact: true }).click();
  // The phone stays where it was and still reacts to taps, but with its permission taken back it
  // gets a notice instead of the map.
  await tab(phone, "Map").click();
  await expect(phone.getByText(/doesn't work on your computer at the moment/)).toBeVisible();
  await look(phone, "9-taken-back");
});

test("however long the text of a step is, he can answer it on a small phone, and get away from it", async ({ page, phone: device, studio, model }) => {
  const phone = device.page;
  await studio.open(page);
  await connect(page, device);
  await phone.setViewportSize({ width: 360, height: 640 });
  // The sentence has 36 characters, so forty of them make over 1,400: far more than the small
  // screen set above can show at once.
  const content = `# Deliver the lamps\n\n${"We bring each lamp to its customer. ".repeat(40)}\n\n- [ ] Load the van`;
  // The second look counts the plan as not asked for, so it ends up as a card that the owner has
  // to answer, with the long text under Details.
  model.answerSecondLook = () => ({ asked: false });
  model.say(replyWith({ tool: "navigate", url: "http://clients.test/" })).say(replyWith({ tool: "upsert_plan_artifact", content })).say("Then not.");
  await send(phone, "Look who gets lamps");
  await approvalCard(phone).getByText("Details").click();
  await look(phone, "12-long-card");
  // A tap that lands on something else fails here.
  await tab(phone, "System").click();
  await tab(phone, /^Chat/).click();
  // The answer is given after leaving the chat and coming back, so the card must have outlived the
  // change of tabs.
  await approvalCard(phone).getByRole("button", { name: "No" }).click();
  await waitForReply(phone, "Then not.");
});

test("Back closes what lies on top on the phone, one after the other, and only then leaves the studio", async ({ page, phone: device, studio }) => {
  const phone = device.page;
  await studio.open(page);
  await connect(page, device);
  // Kept to tell going back inside the studio from leaving it: as long as Back only closes things,
  // the address has to stay this one.
  const start = phone.url();
  const chats = phone.getByRole("dialog", { name: "Chats" });

  await tab(phone, "Bots").click();
  await phone.getByRole("button", { name: "Chats" }).click();
  // Closed once with its own button before Back is tried. That closing must leave no step behind
  // in the browser's history, or the Back further down would be used up without closing the
  // reopened dialog.
  await chats.getByRole("button", { name: "Close" }).click();
  await expect(chats).toBeHidden();
  await phone.getByRole("button", { name: "Chats" }).click();
  await expect(chats).toBeVisible();
  await phone.goBack();
  await expect(chats).toBeHidden();
  // The first Back took only the dialog; the tab beneath it is still Bots. The second one then
  // leads to Chat.
  await expect(tab(phone, "Bots")).toHaveAttribute("aria-current", "page");
  await phone.goBack();
  await expect(tab(phone, "Chat")).toHaveAttribute("aria-current", "page");
  expect(phone.url()).toBe(start);

  await tab(phone, "Map").click();
  await phone.reload();
  await expect(composer(phone)).toBeVisible();
  // After the reload the phone is back at the chat with nothing on top, so a single Back has to
  // leave the studio.
  await phone.goBack();
  expect(phone.url()).not.toBe(start);
});

test("a list that he has made on the phone can be ticked there, and a file that was saved for him comes to it", async ({ page, phone: device, studio, model }) => {
  const phone = device.page;
  await studio.open(page);
  await connect(page, device);
  // The small app stores a record on each change of the box and reads the records when it loads.
  // After being closed and opened again, the box is therefore ticked only if the record was really
  // kept.
  const customHtmlBody = `<label><input type="checkbox" onchange="daraVorDb.upsertRecord('rents', { id: 'flat1', paid: this.checked })">Flat 1</label>
    <script>document.querySelector("input").checked = daraVorDb.listRecords("rents").some(({ paid }) => paid)</script>`;
  model.say(replyWith({ tool: "open_bot_workspace_ui", customTitle: "Rent list", customHtmlBody })).say("Your list is ready.");
  await send(phone, "Make a list where I tick off who has paid");
  await messages(phone).getByRole("button", { name: "Open “Rent list”" }).click();
  // The app lives in a frame of its own, so its box has to be looked up inside that frame.
  const flat = (owner: Page) => owner.frameLocator('iframe[title="Rent list"]').getByRole("checkbox", { name: "Flat 1" });
  await flat(phone).check();
  await look(phone, "app-of-phone");
  await phone.goBack();
  await messages(phone).getByRole("button", { name: "Open “Rent list”" }).click();
  await expect(flat(phone)).toBeChecked();
  await phone.goBack();

  model.say(replyWith({ tool: "navigate", url: "http://members.test/reports" })).say(replyWith({ tool: "harvest_structured_web_data" })).say("All of it is saved.");
  await send(phone, "Save the reports at members.test as a file");
  // The wait for the download is set up before the click in the same Promise.all; a download that
  // starts at once would otherwise be missed.
  const [file] = await Promise.all([phone.waitForEvent("download"), messages(phone).getByRole("button", { name: /members\.test .+\.csv/ }).click()]);
  await look(phone, "file-of-phone");
  // trim drops a line break at the end, which split would turn into an eleventh, empty line.
  expect(readFileSync(await file.path(), "utf8").trim().split("\n")).toHaveLength(10);
});

test("the bots on his phone are those of his computer, and the one that he taps answers", async ({ page, phone: device, studio, model }) => {
  const phone = device.page;
  await studio.open(page);
  model.say(replyWith({ tool: "program_custom_bot", name: "Tea Clerk", systemPrompt: "You sell tea." })).say("He is there.");
  // The bot is made on the computer before the phone is paired, so the phone has to learn of it
  // from there.
  await send(page, "Make a bot that sells tea");
  await waitForReply(page, "He is there.");
  await connect(page, device);
  await tab(phone, "Bots").click();
  await phone.getByRole("listitem").getByRole("button", { name: /Tea Clerk/ }).click();
  await expect(phone.getByRole("heading", { name: "Tea Clerk" })).toBeVisible();
  model.say("Green tea.");
  await send(phone, "Which tea is the best?");
  await waitForReply(phone, "Green tea.");
  // The bot's own instructions in the latest request prove that the bot was asked, and not the
  // plain assistant.
  expect(JSON.stringify(model.requests.at(-1)?.body)).toContain("You sell tea.");
  await look(phone, "11-own-bot");

  model.say(replyWith({ tool: "upsert_plan_artifact", content: "# Sort the teas\n\nGreen ones first.\n\n- [ ] Empty the shelf" })).say("It is written down.");
  await send(phone, "Write down how to sort the teas");
  await messages(phone).getByRole("article").getByRole("button", { name: "Sort the teas" }).click();
  const plan = phone.getByRole("dialog", { name: "Sort the teas" });
  await expect(plan).toContainText("Empty the shelf");
  // Ticks a step of the plan from the phone, in the dialog that was opened from the chat.
  await plan.getByRole("checkbox").check();
  await phone.getByRole("button", { name: "Close" }).click();

  // The plain assistant is the way back from it.
  await phone.getByRole("button", { name: /^Chats/ }).click();
  await expect(phone.getByRole("list", { name: "Bots" })).toContainText("Tea Clerk");
  await phone.getByRole("button", { name: "New chat" }).click();
  await expect(phone.getByRole("heading", { name: "Oriwen" })).toBeVisible();

  // He writes to it beside another one's chat.
  await tab(phone, "Bots").click();
  // Here the bot is picked by the field under Bots while the chat in view belongs to the plain
  // assistant.
  await phone.getByRole("combobox", { name: "Target Bot" }).click();
  await phone.getByRole("option", { name: "⚡ Tea Clerk" }).click();
  await phone.getByRole("textbox", { name: "Prompt" }).fill("And which one is black?");
  model.say("Assam.");
  await phone.getByRole("button", { name: "Send", exact: true }).click();
  await waitForReply(phone, "Assam.");
});

test("a site asks for his password and a code while he is away: he types both on the phone, and the task goes on", async ({ page, phone: device, studio, model }) => {
  const phone = device.page;
  await studio.open(page);
  await connect(page, device);
  // No login for the site has been given yet, so the login step can't finish and the model turns
  // to the owner with a question.
  model.say(replyWith({ tool: "navigate", url: "http://portal.test/login" })).say(replyWith({ tool: "login" })).say("Which password do you have there?");
  await send(phone, "Which orders are open at portal.test?");
  await waitForReply(phone, "Which password do you have there?");
  await look(phone, "13-asked");
  await phone.getByRole("button", { name: "Add files and more" }).click();
  await phone.getByRole("menuitem", { name: "Login…" }).click();
  // The form already holds the address of the page that asked, so the owner doesn't have to type
  // it on the phone.
  await expect(phone.getByLabel("Site")).toHaveValue("http://portal.test/login");
  await phone.getByLabel("User name").fill("ana@portal.test");
  await phone.getByLabel("Password", { exact: true }).fill("tin drum 7");
  await look(phone, "14-login");
  await phone.getByRole("button", { name: "Save and sign in" }).click();
  await phone.getByRole("button", { name: "Enter a code" }).click();
  // Typed with a space in the middle, as such codes are often shown.
  await phone.getByRole("textbox", { name: "One-time code" }).fill("482 913");
  await look(phone, "15-code");
  // Typing the code into the page makes the task go on without a message from the owner, so the
  // next answers must be queued before that button is pressed.
  model.say(replyWith({ tool: "read_page" })).say("No orders are open.");
  await phone.getByRole("button", { name: "Type it into the page" }).click();
  await waitForReply(phone, "No orders are open.");
  await expect(phone.getByRole("textbox", { name: "One-time code" })).toBeHidden();
  await look(phone, "16-signed-in");
  expect(lastRequest(model)).toContain("Hello, ana@portal.test");
  // Looks through all requests to the model, not just the latest. The optional character in the
  // middle catches the code both as 482913 and as 482 913.
  expect(JSON.stringify(model.requests)).not.toMatch(/tin drum 7|482.?913/);
});

test("while another chat has his computer, the phone says which, and shows none of its pages", async ({ page, phone: device, studio, model }) => {
  const phone = device.page;
  await studio.open(page);
  await connect(page, device);
  // Makes the plan of the first chat stop at a card. That chat then holds the computer until the
  // card is answered, which is the state this test needs.
  model.answerSecondLook = () => ({ asked: false });
  const plan = { tool: "upsert_plan_artifact", content: "# Deliver the lamps\n\n- [ ] Load the van" };
  // One queue serves both chats: the first three answers go to the chat in the studio, and the
  // fourth is left for the phone's question once its turn comes.
  model.say(replyWith({ tool: "navigate", url: "http://clients.test/" })).say(replyWith(plan)).say("Then not.").say("Green tea.");
  await send(page, "Look who gets lamps");
  // The phone asks only after the card is up, so it is certain which of the two chats came first.
  await expect(approvalCard(page)).toBeVisible();
  await send(phone, "Which tea is the best?");
  await expect(messages(phone)).toContainText("“Look who gets lamps” comes first, then yours");
  await look(phone, "17-busy");
  await tab(phone, "Open Oriwen Driving Nebula Cockpit").click();
  // The other chat has clients.test open at this moment, and the phone's chat must not show it.
  await expect(phone.getByText("No page is open for what you have asked for here.")).toBeVisible();
  await tab(phone, /^Chat/).click();
  // The waiting card belongs to the other chat but can be answered here. The No ends that chat's
  // task and lets the phone's own question through.
  await approvalCard(phone).getByRole("button", { name: "No" }).click();
  await waitForReply(phone, "Green tea.");
});

test("he looks at his tested app on the phone, takes it live from there, and says which project he asks about", async ({ page, phone: device, studio, model }) => {
  const phone = device.page;
  const folder = join(studio.projectsFolder, "shop");
  await studio.open(page);
  await openProject(page, copyProject("router-shop", folder));
  await page.evaluate((path) => {
    // A release that waits for approval is written straight into the page's storage, under a key
    // made from the lower-cased project path. The page is reloaded afterwards so that the studio
    // starts with this record.
    const projectKey = path.toLowerCase();
    localStorage.setItem(`daravor_director_records_v1/${projectKey}`, JSON.stringify({ projectKey, projectPath: path, projectName: "Shop", activeStage: "awaiting_live_approval" }));
  }, folder);
  await page.reload();
  const program = await connectProgram(page, { folder }, CodingProgram.connect);
  // It waits also while he has another one open.
  await openProject(page, copyProject("router-shop", join(studio.projectsFolder, "tea")));
  await connect(page, device);
  await tab(phone, /^Map, 1 waiting/).click();
  const card = phone.getByRole("article").filter({ hasText: "Your word takes it live." });
  await expect(card).toContainText("The checks found");
  await look(phone, "10-release");
  await card.getByRole("button", { name: "Look at it" }).click();
  await expect(phone.getByRole("img", { name: "The page as your customers will see it" })).toBeVisible();
  await phone.getByRole("button", { name: "Close" }).click();
  await card.getByRole("button", { name: "Not yet" }).click();
  // Putting the release off takes it out of the count on the tab but doesn't discard it: it is
  // found again under "Put off (1)" and can still be taken live.
  await expect(tab(phone, "Map")).not.toHaveAccessibleName(/waiting/);
  await phone.getByText("Put off (1)").click();
  await card.getByRole("button", { name: "Take it live" }).click();
  await expect(card).toBeHidden();
  // The coding program has to receive the task for shop, although tea is the project that is open.
  await expect.poll(() => program.nextTask()).toMatchObject({ type: "deploy_to_live", projectPath: folder });

  await tab(phone, /^Chat/).click();
  await phone.getByRole("button", { name: /^Switch Project: .*tea/i }).click();
  await look(phone, "18-projects");
  await phone.getByRole("menuitemcheckbox", { name: /shop/i }).click();
  model.say("It sells lamps.");
  await send(phone, "What does it sell?");
  await waitForReply(phone, "It sells lamps.");
  // The folder in the request shows that the choice made on the phone reached the model, and not
  // just the phone's own display.
  expect(lastRequest(model)).toContain(folder);
  await look(phone, "19-project");
  await program.crash();
});

test("a phone that has the studio open in its companion app registers at the relay that the owner has named", async ({ page, studio }) => {
  const relay = await startRelay();
  await studio.open(page);
  await openProject(page, copyProject("router-shop", join(studio.projectsFolder, "shop")));
  await page.getByRole("button", { name: "Open the dock" }).click();
  await openDockTab(page, "Mission");
  await page.getByText("Your phone", { exact: true }).click();
  // Tried first with http, which must be refused with a reason; the pairing image appears after
  // the https address.
  await page.getByLabel("Address of your relay").fill("http://relay.test");
  await page.keyboard.press("Enter");
  await expect(page.getByText("A relay is reached with https only.")).toBeVisible();
  await page.getByLabel("Address of your relay").fill("https://relay.test");
  await page.keyboard.press("Enter");
  await expect(page.getByRole("img", { name: "Pairing link for the phone" })).toBeVisible();

  const device = await startPhone(studio.doorAddress);
  // Added before connect loads the first page, because an init script runs ahead of a page's own
  // scripts in each load that follows. It puts in place the object through which the page asks the
  // companion app for its token.
  await device.page.addInitScript(() => Object.assign(window, { VyraAndroidBridge: { getFcmToken: () => "token of the phone" } }));
  await device.page.route("https://relay.test/**", async (route) => {
    const { pathname, search } = new URL(route.request().url());
    // relay.test stands for the relay started at the top: requests to it are passed on to the
    // local port with path, query and body. The page gets only the status back, with the header
    // that lets it read an answer from another origin.
    const answer = await fetch(`http://127.0.0.1:${relay.port}${pathname}${search}`, { method: "POST", body: route.request().postData() });
    await route.fulfill({ status: answer.status, headers: { "access-control-allow-origin": "*" } });
  });
  await connect(page, device);
  // Exactly one registration is expected, so a phone that registers twice fails as well. The room
  // must be 24 hexadecimal digits.
  await expect.poll(() => relay.registrations).toEqual([
    { room: expect.stringMatching(/^[\da-f]{24}$/), deviceLabel: "Vyra Bot Companion", deviceToken: "token of the phone" },
  ]);
  await device.close();
  await relay.close();
});

test("a chat that he has with his computer is the same on both, also where a plan goes on that he has approved on the phone", async ({ page, phone: device, studio, model }) => {
  const phone = device.page;
  await studio.open(page);
  await connect(page, device);
  model.say("Buddy Boulder.").say("Then 20 inches.");
  await send(phone, "Who cuts the grass?");
  await waitForReply(phone, "Buddy Boulder.");
  await page.getByRole("button", { name: /Who cuts the grass/ }).click();
  await send(page, "And for a 20 inch one?");
  await waitForReply(phone, "Then 20 inches.");
  // A count of one rules out both faults of keeping two devices alike: a message that doesn't
  // arrive, and one that shows twice because it was both sent and received.
  await expect(messages(phone).getByText("And for a 20 inch one?")).toHaveCount(1);
  await expect(messages(phone).getByText("Who cuts the grass?")).toHaveCount(1);
  await expect(messages(phone).getByText("Buddy Boulder.")).toHaveCount(1);
  await look(phone, "18-both");

  model.say(replyWith({ tool: "upsert_plan_artifact", content: "# Payroll\n\nMove the payroll.\n\n- [ ] Ask the accountant\n- [ ] Move it" }));
  await send(phone, "Plan how to move the payroll");
  await tab(phone, /^Map/).click();
  // Set before the approval, so that the second plan, which the model proposes while carrying out
  // the first, stops at a card.
  model.answerSecondLook = () => ({ asked: false });
  const other = replyWith({ tool: "upsert_plan_artifact", content: "# Deliver the lamps\n\n- [ ] Load the van" });
  model.say(replyWith({ tool: "navigate", url: "http://clients.test/" })).say(other).say("Which date did your accountant name?");
  await phone.getByRole("button", { name: "Yes, begin" }).click();
  await phone.getByRole("button", { name: "Look", exact: true }).click();
  // The No is given in the view that "Look" has opened, and the model's question that follows is
  // then awaited under Map.
  await approvalCard(phone).getByRole("button", { name: "No" }).click();
  await tab(phone, /^Map/).click();
  await expect(messages(phone)).toContainText("Which date did your accountant name?");
  // The question came while the owner was on another tab, so the Chat tab has to announce it.
  await expect(tab(phone, "Chat, 1 waiting")).toBeVisible();
  await look(phone, "19-asked");
  await phone.getByRole("button", { name: "Read" }).click();
  await waitForReply(phone, "Which date did your accountant name?");
  await look(phone, "20-question");
  model.say("Thank you.");
  await send(phone, "June 1");
  await waitForReply(phone, "Thank you.");
  // The answer was sent from the phone, in the chat where the plan went on, and its reply must
  // reach the computer too.
  await waitForReply(page, "Thank you.");
  await expect(messages(phone).getByText("June 1")).toHaveCount(1);
});

test("what he has begun at his computer stands on the phone's list: he reads it there, and goes on in the same chat", async ({ page, phone: device, studio, model }) => {
  const phone = device.page;
  await studio.open(page);
  model.say("It is a beech.").say("In spring.");
  await attachments(page).setInputFiles({ name: "tree.png", mimeType: "image/png", buffer: await page.screenshot() });
  // Waits until the picture is attached; sent earlier, the question could go out without it.
  await expect(page.getByRole("button", { name: "Remove attachment" })).toBeVisible();
  await send(page, "Which tree is this?");
  await waitForReply(page, "It is a beech.");
  await connect(page, device);
  await phone.getByRole("button", { name: /^Chats/ }).click();
  await look(phone, "21-chats-of-home");
  await phone.getByRole("button", { name: "Which tree is this?" }).click();
  await expect(messages(phone)).toContainText("It is a beech.");
  // The picture was added on the computer before the phone was paired, so seeing it here means
  // that it came over together with the chat.
  await expect(messages(phone).getByAltText("tree.png")).toBeVisible();
  await look(phone, "22-chat-of-home");
  await send(phone, "When does it flower?");
  await waitForReply(phone, "In spring.");
  await waitForReply(page, "In spring.");
  await expect(messages(page).getByText("When does it flower?")).toHaveCount(1);
});

test("on the phone he chooses a project under Map, and leaves plan mode with its button", async ({ page, phone: device, studio, model }) => {
  const phone = device.page;
  await studio.open(page);
  await openProject(page, copyProject("router-shop", join(studio.projectsFolder, "shop")));
  // Opening the project made it known and chosen. The choice is taken back here, so that the phone
  // starts without a project but has one to pick.
  await page.getByRole("button", { name: /^Switch Project/ }).click();
  await page.getByRole("menuitemcheckbox", { name: "No project" }).click();
  await connect(page, device);
  await tab(phone, "Map").click();
  await look(phone, "map-without-project");
  await phone.getByRole("main").getByRole("button", { name: /^Switch Project/ }).click();
  await phone.getByRole("menuitemcheckbox", { name: /shop/i }).click();
  await expect(phone.getByRole("article").filter({ hasText: "/cart" })).toBeVisible();
  await tab(phone, "Bots").click();
  // A long text, put in for the picture of the field and emptied again without being sent.
  await phone.getByRole("textbox", { name: "Prompt" }).fill("Who has the longest order of lamps that we have sold this year, and when did they ask for it?");
  await look(phone, "bots-field");
  await phone.getByRole("textbox", { name: "Prompt" }).fill("");

  await tab(phone, /^Chat/).click();
  model.say("I would sort them.").say("Sorted.").say("They are lamps.");
  // Sent as a message of its own, this turns plan mode on for the question that follows.
  await send(phone, "/plan");
  await send(phone, "Sort the lamps");
  await waitForReply(phone, "I would sort them.");
  await phone.getByRole("button", { name: "⚡ Proceed & Execute" }).click();
  await waitForReply(phone, "Sorted.");
  await expect(phone.getByText("Plan mode, read-only")).toBeHidden();
  await send(phone, "What are they?");
  await waitForReply(phone, "They are lamps.");
  // The notice disappearing isn't enough: the request after the button must carry the acting mode
  // to the model as well.
  expect(lastRequest(model)).toContain("EXECUTION_MODE: ⚡ ACT MODE");
});

test("a chat that he renames or deletes is so on both, whichever he has done it at", async ({ page, phone: device, studio, model }) => {
  const phone = device.page;
  await studio.open(page);
  await connect(page, device);
  model.say("Buddy Boulder.").say("It is a beech.");
  await send(phone, "Who cuts the grass?");
  await waitForReply(phone, "Buddy Boulder.");
  await phone.getByRole("button", { name: /^Chats/ }).click();
  const chats = phone.getByRole("dialog", { name: "Chats" });
  // F2 turns the chat's name into a field that has the focus, so the new name can be typed without
  // looking the field up.
  await chats.getByRole("button", { name: "Who cuts the grass?", exact: true }).press("F2");
  await phone.keyboard.type("Garden");
  await phone.keyboard.press("Enter");
  // Finds a chat in the computer's sidebar, where changes made on the phone have to show.
  const atHome = (name: string) => page.getByRole("navigation", { name: "Sidebar" }).getByRole("button", { name });
  await expect(atHome("Garden")).toBeVisible();
  await chats.getByRole("button", { name: "New chat" }).click();
  await send(phone, "Which tree is this?");
  await waitForReply(phone, "It is a beech.");

  // The other direction: deleted on the computer, the chat has to vanish from the phone's list.
  await atHome("Garden").press("Delete");
  await phone.getByRole("button", { name: /^Chats/ }).click();
  await expect(chats.getByRole("button", { name: "Garden" })).toBeHidden();
  // The second chat must still be there; the deletion may take only the one it was meant for. It
  // is then deleted from the phone.
  await expect(atHome("Which tree is this?")).toBeVisible();
  await chats.getByRole("button", { name: "Which tree is this?", exact: true }).press("Delete");
  await expect(atHome("Which tree is this?")).toBeHidden();
});

test("what he writes without a connection goes to his computer by itself, in its order, unless he stops it", async ({ page, phone: device, studio, model }) => {
  const phone = device.page;
  await studio.open(page);
  await connect(page, device);
  model.say("Ready.").say("A beech.").say("In spring.");
  await send(phone, "Are you there?");
  await waitForReply(phone, "Ready.");
  // Two questions are written during the gap, since a single one couldn't show whether the order
  // is kept. The connection returns when the callback ends.
  await device.whileOffline(async () => {
    await send(phone, "Which tree is this?");
    await expect(messages(phone)).toContainText("This goes out by itself");
    await send(phone, "When does it flower?");
    await look(phone, "23-unsent");
  });
  // Nothing is pressed after the connection is back, so these replies show that the messages went
  // out by themselves.
  await waitForReply(phone, "A beech.");
  await waitForReply(phone, "In spring.");
  const asked = await messages(phone).innerText();
  // The first question must stand above its answer in the chat, even though it was sent later than
  // it was written.
  expect(asked.indexOf("Which tree")).toBeLessThan(asked.indexOf("A beech."));
  await look(phone, "24-sent");
  await device.whileOffline(async () => {
    await send(phone, "Cut it down");
    await expect(messages(phone)).toContainText("This goes out by itself");
    // Stopped before the connection returns; after that the message may no longer leave the phone.
    await phone.getByRole("button", { name: /^Stop/ }).click();
    await expect(messages(phone)).toContainText("Not sent.");
  });
  model.say("All is well.");
  // A later message gets through, which shows that the connection works again. That the stopped
  // one is missing from the requests is therefore not due to the gap.
  await send(phone, "How is it?");
  await waitForReply(phone, "All is well.");
  expect(JSON.stringify(model.requests)).not.toContain("Cut it down");
});
