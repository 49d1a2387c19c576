import { readFileSync } from "node:fs";
import type { Page } from "@playwright/test";
import { strToU8, zipSync } from "fflate";
import { attachments, composer, messages, send, waitForReply } from "./chat-screen.ts";
import { expect, lastRequest, replyWith, test } from "./studio-with-model.ts";

const key = "sk-proj-aB3dE5gH7jK9mN1pQ3sT5vW7yZ9bC1";
const liveKey = "sk_live_aB3dE5gH7jK9mN1pQ3sT5vW7";
const password = "tin drum 7";
const code = "482913";

test("keys that are typed into a message go to the vault, and the message without them to the model", async ({ page, studio, model }) => {
  model.say("It is set up.").say("Thanks.");
  await studio.open(page);
  const envFile = { name: ".env", mimeType: "", buffer: Buffer.from(`PORT=3000\nSMTP_PASSWORD=${password}`) };
  await attachments(page).setInputFiles(envFile);
  await send(page, `Set up billing with ${key} and ${liveKey}, not with ${key}`);
  await page.getByRole("button", { name: "Save and send" }).click();
  await expect(page.getByLabel("Environment variable")).toHaveValue("STRIPE_SECRET_KEY");
  await composer(page).press("Control+z");
  await page.getByRole("button", { name: "Save and send" }).click();
  await expect(messages(page).getByText("It is set up.")).toBeVisible();
  const [openAi, stripe] = ["OPENAI_API_KEY", "STRIPE_SECRET_KEY"].map((name) => `[🔒 Vault Key: ${name}]`);
  expect(lastRequest(model)).toContain(`Set up billing with ${openAi} and ${stripe}, not with ${openAi}`);
  expect(lastRequest(model)).toMatch(/OPENAI_API_KEY\) — ID: vault_.*STRIPE_SECRET_KEY\) — ID: vault_/);
  const stored = await page.evaluate(() => JSON.stringify({ ...localStorage, ...sessionStorage }));
  expect(lastRequest(model)).toContain("PORT=3000\\nSMTP_PASSWORD=•••");
  for (const secret of [key, liveKey, password]) expect(JSON.stringify(model.requests) + stored).not.toContain(secret);

  await send(page, `password: ${code}`);
  await page.getByRole("button", { name: "Send anyway" }).click();
  await expect(messages(page).getByText("Thanks.")).toBeVisible();
  expect(lastRequest(model)).toContain(`password: ${code}`);
});

test("attached lists of passwords are read without them, and a copy has them again", async ({ page, studio, model }) => {
  const workbook = zipSync({
    "xl/workbook.xml": strToU8('<workbook xmlns:r="r"><sheets><sheet name="Logins" r:id="a"/></sheets></workbook>'),
    "xl/_rels/workbook.xml.rels": strToU8('<Relationships><Relationship Id="a" Target="worksheets/sheet1.xml"/></Relationships>'),
    "xl/worksheets/sheet1.xml": strToU8(`<worksheet>${[["Site", "Password"], ["Oak", "mossystone"]].map((row) => `<row>${row.map((cell) => `<c t="str"><v>${cell}</v></c>`).join("")}</row>`).join("")}</worksheet>`),
  });
  await studio.open(page);
  model.say(replyWith({ tool: "write_code_file", filePath: "sorted.csv", content: "site,password\nbank,•••\ntea,•••" })).say("It is sorted.");
  await attachments(page).setInputFiles([
    { name: "logins.xlsx", mimeType: "", buffer: Buffer.from(workbook) },
    { name: "logins.csv", mimeType: "text/csv", buffer: Buffer.from("site,password\ntea,sunflower\nbank,pinetree") },
  ]);
  await expect(page.getByRole("button", { name: "Remove attachment" })).toHaveCount(2);
  await send(page, "Sort the list, as a file");
  await waitForReply(page, "It is sorted.");
  expect(JSON.stringify(model.requests)).toContain("Oak\\t•••");
  expect(JSON.stringify(model.requests)).not.toMatch(/mossystone|sunflower|pinetree/);
  await messages(page).getByRole("button", { name: /sorted.*\.csv/ }).click();
  const [file] = await Promise.all([page.waitForEvent("download"), page.getByRole("dialog").getByRole("button", { name: "Download" }).click()]);
  expect(readFileSync(await file.path(), "utf8")).toContain("site,password\nbank,pinetree\ntea,sunflower");
});

test("the owner signs in with a password and a code, and the model goes on without having seen either", async ({ page, studio, model }) => {
  model
    .say("Please enter the code.")
    .say('<vyra_action>{"tool":"get_activity_log"}</vyra_action>')
    .say('<vyra_action>{"tool":"read_page"}</vyra_action>')
    .say("You have no orders.");
  await studio.open(page);
  await signInToPortal(page);
  // He reads it in another tab.
  await page.getByRole("button", { name: "New tab" }).click();
  await page.keyboard.type("http://reader.test/");
  await page.keyboard.press("Enter");
  await expect(page.locator('docked-webview[src="http://reader.test/"]')).toBeAttached();
  await page.getByRole("button", { name: "Enter a code" }).click();
  await page.getByRole("textbox", { name: "One-time code" }).fill(code);
  await page.keyboard.press("Enter");
  await expect(page.getByText("✅ The code is in the page")).toBeVisible();

  // The work goes on by itself.
  await waitForReply(page, "You have no orders.");
  expect(lastRequest(model)).toContain("Hello, ana@portal.test");
  const stored = await page.evaluate(() => JSON.stringify({ ...localStorage, ...sessionStorage }));
  for (const secret of [password, code]) expect(JSON.stringify(model.requests) + stored).not.toContain(secret);
});

test("a code that the owner types in another window goes to the page that has asked for it", async ({ page, context, studio, model }) => {
  model.say("Please enter the code.").say('<vyra_action>{"tool":"read_page"}</vyra_action>').say("You have no orders.");
  await studio.open(page);
  await signInToPortal(page);
  const other = await context.newPage();
  await other.goto(page.url());
  await waitForReply(other, "Please enter the code.");
  await send(other, code);
  await expect(other.getByText("It goes straight into the page that wants it")).toBeVisible();
  await other.getByRole("button", { name: "Type it into the page" }).click();
  for (const window of [other, page]) await waitForReply(window, "You have no orders.");
  expect(lastRequest(model)).toContain("Hello, ana@portal.test");
  expect(JSON.stringify(model.requests)).not.toContain(code);
});

async function addSecret(page: Page, kind: string): Promise<void> {
  await page.getByRole("button", { name: "Add files and more" }).click();
  await page.getByRole("menuitem", { name: kind }).click();
}

/** Up to where the site asks for a code. */
async function signInToPortal(page: Page): Promise<void> {
  await addSecret(page, "Login…");
  await page.getByLabel("Site").fill("http://portal.test/login");
  await page.getByLabel("User name").fill("ana@portal.test");
  await page.getByLabel("Password", { exact: true }).fill(password);
  await page.getByRole("button", { name: "Save and sign in" }).click();
  await waitForReply(page, "Please enter the code.");
}
