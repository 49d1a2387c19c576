import { expect, type Page } from "@playwright/test";

export const messages = (page: Page) => page.getByRole("main").getByRole("region", { name: "Messages" });
export const composer = (page: Page) => page.getByRole("textbox", { name: /^Message to/ });
/** What the owner chooses there goes with his next message. */
export const attachments = (page: Page) => page.getByRole("main").locator("input[type=file]");
export const approvalCard = (page: Page) =>
  page.getByRole("main").getByRole("alertdialog", { name: /asks for your approval$/ });

/** What the owner sees first stands without the rest, which comes a moment later: a flow that speaks to that waits for it. */
export const wholeStudio = (page: Page) => page.locator('main [aria-label="Add files and more"]').waitFor({ state: "attached" });

export async function send(page: Page, prompt: string): Promise<void> {
  await composer(page).fill(prompt);
  await composer(page).press("Enter");
}

/** Waits for a reply as the owner does: for as long as the steps before it go on. */
export async function waitForReply(page: Page, text: string): Promise<void> {
  const chat = messages(page);
  for (;;) {
    const shown = await chat.innerText();
    if (await chat.getByText(text).isVisible()) return;
    await expect(chat, `"${text}" is not there, and nothing goes on.`).not.toHaveText(shown, { useInnerText: true });
  }
}

export async function scrollUpTo(page: Page, message: string): Promise<void> {
  await expect(async () => {
    await page.mouse.wheel(0, -100_000);
    await expect(messages(page).getByText(message)).toBeInViewport({ timeout: 500 });
  }).toPass();
}
