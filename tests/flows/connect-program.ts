/*
 * Connects a simulated coding program through the dock's dialog and hands it back to the calling
 * test.
 */
import { expect, type Page } from "@playwright/test";
import { CodingProgram, type CodingProgramOptions } from "../world/coding-program.ts";

/** As the owner does it, with the dock still closed. */
export async function connectProgram(page: Page, options: Pick<CodingProgramOptions, "folder" | "turns">, start = CodingProgram.start): Promise<CodingProgram> {
  await page.getByRole("button", { name: "Open the dock" }).click();
  await page.getByRole("tab", { name: "Coding" }).click();
  await page.getByRole("button", { name: "Connect a coding program" }).click();
  const dialog = page.getByRole("dialog");
  await dialog.getByRole("button", { name: "Connect" }).click();
  // Address and token are taken from the command that the dialog shows. If the pattern doesn't
  // match, both stay empty strings and no error is thrown here.
  const [, address = "", token = ""] = /(http:\S+) --header "Authorization: Bearer (\S+)"/.exec(await dialog.getByRole("code").innerText()) ?? [];
  // The program has to start while the dialog is open, because the dialog reports the connection.
  // Since options are spread last, they win over the values before them.
  const program = await start({ address, token, waitSeconds: 2, ...options });
  await expect(dialog.getByText("Claude Code is connected")).toBeVisible();
  await dialog.getByRole("button", { name: "Done" }).click();
  return program;
}
