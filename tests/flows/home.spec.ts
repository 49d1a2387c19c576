/*
 * Runs the studio with a scripted model against test servers for a home, outside services and a
 * telephone gateway, and checks what has reached them. The servers are fixtures: each starts
 * before the flow and closes after it, and the host learns of the home and the services through
 * its variables. A flow queues the model's replies with say, sends a chat message and waits for
 * the closing reply on the page. Only then does it read the servers' notes, because most of those
 * checks read a list once and don't wait.
 */
import type { Page } from "@playwright/test";
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { startGateway, type Gateway } from "../world/gateway/gateway-server.ts";
import { startHome, type Home } from "../world/home/home.ts";
import { startServices, type Services } from "../world/services/service-server.ts";
import { approvalCard, messages, send } from "./chat-screen.ts";
import { expect, lastRequest, replyWith, test as studioTest } from "./studio-with-model.ts";

/**
 * hostVariables asks for home and services, so both start wherever it is used, even in a flow that
 * names neither. The gateway starts only for a flow that asks for it.
 */
const test = studioTest.extend<{ home: Home; services: Services; gateway: Gateway }>({
  // oxlint-disable-next-line no-empty-pattern -- Playwright reads from it which fixtures are asked for
  home: async ({}, provide) => {
    const home = await startHome();
    // The flow runs while provide is awaited, and the line after it cleans up.
    await provide(home);
    await home.close();
  },
  // oxlint-disable-next-line no-empty-pattern -- as above
  services: async ({}, provide) => {
    const services = await startServices();
    await provide(services);
    await services.close();
  },
  // Should both set the same variable, the one from services wins.
  hostVariables: ({ home, services }, provide) => provide({ ...home.variables, ...services.variables }),
  gateway: async ({ context }, provide) => {
    const gateway = await startGateway();
    // An init script runs before the page's own scripts in every page of the context, so the
    // address is there from the first load on. It has no effect on a page that is already loaded.
    await context.addInitScript((address) => Object.assign(globalThis, { cloudGateway: address }), gateway.address);
    await provide(gateway);
    await gateway.close();
  },
});

async function openSettings(page: Page, tab: string): Promise<void> {
  await page.getByRole("button", { name: "Settings" }).click();
  await page.getByRole("tab", { name: tab }).click();
}

/**
 * Leaves the settings open at "Devices", and both callers go on from there. The try at the end
 * sends a real call to the assistant, so its list of calls isn't empty afterwards.
 */
async function connectHome(page: Page, { assistant }: Home): Promise<void> {
  await openSettings(page, "Devices");
  await page.getByText("Lights, heating and locks").click();
  // The slash at the end is on purpose part of the input: the address must work with it too.
  await page.getByRole("textbox", { name: "Home Assistant's address" }).fill(`${assistant.address}/`);
  await page.getByRole("textbox", { name: "Its access token" }).fill(assistant.token);
  await page.getByRole("button", { name: "Try it: lights on" }).click();
  await expect(page.getByText("Your lights should be on now.")).toBeVisible();
}

test("the home does what the owner says, and a door opens only with his yes", async ({ page, context, studio, model, home }) => {
  const { assistant, television } = home;
  await studio.open(page);
  // Opened before anything is said, and used further down to see whether a second page follows the
  // conversation.
  const other = await context.newPage();
  await other.goto(page.url());
  await connectHome(page, home);
  await page.getByRole("button", { name: "Look for televisions and hubs" }).click();
  await page.getByRole("button", { name: `Louder: ${television.name}` }).click();
  await expect(page.getByText(`${television.name}: volume up`)).toBeVisible();
  await page.keyboard.press("Escape");

  const lightsOff = (entityId: string) => replyWith({ tool: "control_smart_device", domain: "light", service: "turn_off", entityId });
  // Three replies for one message: a lamp that doesn't exist, the right one after the error, and
  // the closing words.
  model.say(lightsOff("light.entrance")).say(lightsOff("light.hall")).say("It is dark.");
  await send(page, "Lights off in the hall");
  await expect(messages(page).getByText("It is dark.")).toBeVisible();
  // The last request carries the result of the second call, so the one before it carries the error
  // of the first. The error lists the lamps there are, from which a model can correct itself.
  expect(JSON.stringify(model.requests.at(-2)?.body)).toContain("There is no light.entrance at home. There are: light.hall (Hall)");
  expect(assistant.calls.at(-1)).toEqual({ call: "light.turn_off light.hall", body: { entity_id: "light.hall" } });

  model.say(replyWith({ tool: "control_smart_tv", device: television.ip, command: "volume_up" })).say("It is louder.");
  await send(page, "Make the TV louder");
  await expect(messages(page).getByText("It is louder.")).toBeVisible();
  // One order came from the button in the settings, the other from the model's call.
  expect(television.orders.map(({ order }) => order)).toEqual(["audio/volumeUp", "audio/volumeUp"]);
  // It knows the studio by its key.
  expect(television.questions).toBe(1);

  model.say("It is on.");
  await send(other, "Is the TV on?");
  await expect(messages(other).getByText("It is on.")).toBeVisible();
  // The TV was used from the first page, yet the request sent from this one holds that call: both
  // share one conversation.
  expect(lastRequest(model)).toContain("control_smart_tv");
  await other.close();

  model.say(replyWith({ tool: "control_smart_device", domain: "lock", service: "unlock", entityId: "lock.front" })).say("Come in.");
  await send(page, "Unlock the front door");
  await expect(approvalCard(page)).toContainText("lock.unlock for lock.front");
  // While the card waits for an answer, the last call is still the one for the light, so nothing
  // has gone to the lock.
  expect(assistant.calls.at(-1)?.call).toBe("light.turn_off light.hall");
  await approvalCard(page).getByRole("button", { name: /^Yes/ }).click();
  await expect(messages(page).getByText("Come in.")).toBeVisible();
  expect(assistant.calls.at(-1)?.call).toBe("lock.unlock lock.front");
});

test("a script runs in a program of the desktop, and a failed one counts as failed", async ({ page, studio, model }) => {
  const outputPath = join(studio.projectsFolder, "..", "cup.txt");
  const script = (content: string) => replyWith({ tool: "run_desktop_app_bridge", app: "blender", outputPath, scriptContent: content });
  await studio.open(page);
  // The script takes its target from STUDIO_OUTPUT, so finding the text at outputPath also proves
  // that the variable was set to it.
  model.say(script('import bpy, os\nopen(os.environ["STUDIO_OUTPUT"], "w").write("a cup")')).say("There is your cup.");
  await send(page, "Draw a cup in Blender");
  await expect(messages(page).getByText("There is your cup.")).toBeVisible();
  expect(readFileSync(outputPath, "utf8")).toBe("a cup");
  expect(lastRequest(model)).toContain("Target Output Asset");

  // Blender has no such operator, so the script breaks off with an AttributeError, which has to
  // reach the model.
  model.say(script("import bpy\nbpy.ops.mesh.make_saucer()")).say("That went wrong.");
  await send(page, "And a saucer in Blender");
  await expect(messages(page).getByText("That went wrong.")).toBeVisible();
  expect(lastRequest(model)).toMatch(/didn't run to its end in blender.*AttributeError/);
});

test.describe("with a telephone desk", () => {
  // Holds for this group alone; the flows above run the usual build.
  test.use({ program: "dist/for-tests" });

  test("an urgent caller changes the lights once, and who has written STOP gets no more texts", async ({ page, studio, model, home, services, gateway }) => {
    const company = "vyra_bot_studio";
    // Counts only calls that set a colour, which leaves out the "lights on" of connectHome.
    const changes = () => home.assistant.calls.filter(({ body }) => "rgb_color" in (body as object)).length;
    // All three ring before the studio is open and the desk is switched on, so they have to be
    // fetched afterwards.
    gateway.telephone.ring(company, { type: "call", from: "+19185550142", text: 'The pipe has burst!\n");load("evil");("', urgent: true });
    gateway.telephone.ring(company, { type: "sms", from: "+19185550100", text: "Stop." });
    // Holds the word "stop" within a question and must not count as a refusal, while "Stop." with
    // its full stop does. The list of opt-outs below therefore has one entry.
    gateway.telephone.ring(company, { type: "sms", from: "+19185550101", text: "Is the bus stop near you?" });
    await studio.open(page);
    await connectHome(page, home);
    await page.getByRole("switch", { name: "Lights as a sign" }).click();
    await page.getByRole("tab", { name: "Business" }).click();
    await page.getByRole("switch", { name: "Telephone desk" }).click();
    await expect(page.getByRole("list", { name: "What callers have said" })).toContainText("The pipe has burst!");
    // The lamps change some time after the call shows up, so this asks again until the count is
    // one.
    await expect.poll(changes).toBe(1);
    const urgent = page.getByText(/^Urgent: \+19185550142 called you, .+ The pipe has burst!/);
    await expect(urgent).toBeVisible();
    await page.getByRole("button", { name: "Dismiss" }).first().click();
    await expect(urgent).toBeHidden();
    expect(gateway.telephone.optOuts).toEqual([{ companyId: company, phoneE164: "+19185550100" }]);

    // Typed without a country code: 918 555 0199 becomes +19185550199.
    await page.getByRole("textbox", { name: "The receptionist's number" }).fill("918 555 0199");
    await page.getByRole("button", { name: "Let the receptionist answer" }).click();
    await expect(page.getByText("The receptionist answers +19185550199 from now on.")).toBeVisible();
    expect(gateway.telephone.receptionists.get(company)).toMatchObject({ didE164: "+19185550199", safeHarborEnabled: true, greetingText: expect.stringContaining("recorded") });

    // Answers are found by method and address, and have to be in place before the studio asks.
    services.answers["GET api.telnyx.com/v2/phone_numbers"] = { body: { data: [{ phone_number: "+19185550199" }] } };
    services.answers["POST api.telnyx.com/v2/messages"] = { body: { data: { id: "text_1" } } };
    const card = page.getByRole("listitem").filter({ hasText: "Telnyx" });
    await card.getByRole("textbox").fill("KEY-of-the-telephone-desk");
    await card.getByRole("button", { name: "Save Key" }).click();
    await expect(card).toContainText("Saved in the vault");

    await page.reload();
    const texts = () => services.requests.filter(({ call }) => call === "POST api.telnyx.com/v2/messages").map(({ body }) => (body as { to: string }).to);
    const text = (to: string) => replyWith({ tool: "call_official_api", provider: "telnyx", action: "send_message", payload: { from: "+19185550199", to, text: "Your quote is ready" } });
    model.say(text("+19185550101")).say("She knows it.");
    await send(page, "Text 918 555 0101 that the quote is ready");
    await expect(messages(page).getByText("She knows it.")).toBeVisible();
    // The same number as the one that wrote "Stop.", in another spelling: it must be matched with
    // +19185550100 all the same.
    model.say(text("(918) 555-0100")).say("He wants no texts.");
    await send(page, "Text 918 555 0100 that the quote is ready");
    await expect(messages(page).getByText("He wants no texts.")).toBeVisible();
    expect(lastRequest(model)).toContain("Do-Not-Text ledger");
    // The refused text never left: only the first number was written to.
    expect(texts()).toEqual(["+19185550101"]);
    // Still one after the reload, so the urgent call isn't signalled a second time.
    expect(changes()).toBe(1);
  });
});
