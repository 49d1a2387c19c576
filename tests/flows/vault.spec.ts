/*
 * Saves two secrets in the agent's vault, has the agent type them on a test page, and searches
 * everything that came back for the plain text. `seen` collects tool results along the way, so
 * that a leak at one of those steps fails the last assertion. The order of the pushes matters,
 * because results are picked out by position.
 */
import { act, actAsModel, findAgent, test } from "./agent-door.ts";
import { expect } from "./studio.ts";

test("a saved key reaches the field it is for, and neither the model nor the page's readers see it", async ({ page, studio }) => {
  await studio.open(page);
  const agent = await findAgent(page);
  const save = (siteName: string, url: string) => agent.evaluate(async (browserAgent, entry) => {
    const [saved] = await browserAgent.saveVaultEntry({ ...entry, entryType: "api_key", password: "quiet-secret-17" });
    return saved?.id ?? "";
  }, { siteName, url });
  const own = await save("Stripe secret key", "http://keys.test/");
  const foreign = await save("Stripe webhook", "https://stripe.com/");
  const seen = [await act(agent, { tool: "navigate", url: "http://keys.test/" })];

  seen.push(await act(agent, { tool: "get_vault_secret", siteName: "Stripe secret key" }));
  expect(seen[1]).toContain(`[VAULT_SECRET_HANDLE:${own}]`);
  expect(await act(agent, { tool: "type", target: "Gemini key", vaultHandle: own })).toContain("Field/Key mismatch");
  seen.push(await act(agent, { tool: "type", target: "Stripe secret key", text: `[VAULT_SECRET_HANDLE:${own}]` }));

  // Not awaited yet: the call stays open until the owner answers the question below, so awaiting
  // it here would block the click.
  const elsewhere = actAsModel(agent, { tool: "type", target: "Stripe webhook secret", vaultHandle: foreign, submit: true });
  await expect(page.getByText('This types the saved secret of "Stripe webhook" (stripe.com) on keys.test.')).toBeVisible();
  await page.getByRole("button", { name: /^Yes/ }).click();
  seen.push(await elsewhere);
  // `quiet-secret-17` has 15 characters, so both fields got the secret itself and not its longer
  // handle.
  expect(seen.at(-1)).toContain("Saved 15 and 15 characters.");

  // The page has replaced many of the browser's own functions.
  const report = await act(agent, { tool: "inspect_devtools" });
  expect(report).toContain("Uncaught Error: Widget broke");
  expect(report).toMatch(/\[warn\] .*The keys are old 7/);
  expect(report).toMatch(/\[GET\] .*\/api\/health -> HTTP 503 \(FAILED,/);
  expect([...seen, report, await agent.evaluate(({ activityLog }) => JSON.stringify(activityLog))].join()).not.toContain("quiet-secret");
});
