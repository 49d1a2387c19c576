/*
 * Has four model reviewers judge a plan at once, each ending differently: two answer, one fails
 * and one stays silent until the test lets it go. Settings and seats are put into localStorage
 * before the studio loads. The test then checks that the chat goes on beside the review, that Stop
 * ends the silent seat, and that the findings reach the model with the plan.
 */
import { composer, messages, send } from "./chat-screen.ts";
import { expect, lastRequest, test } from "./studio-with-model.ts";

const plan = "# New checkout\n\n## Payment\n\n- [ ] Charge the card\n- [ ] Send a receipt\n";
const finding = (severity: string, section_ref: string, trap: string) => ({ severity, section_ref, trap, concrete_fix: "Give each order a key." });
/**
 * The same shape of answer for each reviewer, as the JSON text a model would send.
 */
const review = (verdict: string, readiness_score: number, ...findings: object[]) =>
  JSON.stringify({ verdict, readiness_score, summary: `I say ${verdict}.`, findings });
/** Each seat has a lens of its own, which tells the requests apart. */
const seats = { openai: "architecture", groq: "security_dlp", deepseek: "scale_cost", openrouter: "ux_edge_cases" };

test("four reviewers judge a plan, one fails and one is silent, while the chat goes on", async ({ page, studio, models, model }) => {
  // All seats share one address and model, so replies are matched by the lens named in the prompt
  // and not by where the request went.
  const provider = { apiKey: "sk-test-0123456789", baseUrl: `${models.addresses.openai}/v1`, defaultModel: "gpt-5.4" };
  const lenses = Object.entries(seats).map(([id, lens]) => [`byok:${id}`, lens] as const);
  const prefs = {
    mode: "council", selectedTargetIds: lenses.map(([id]) => id), targetRoleLenses: Object.fromEntries(lenses), targetThinkingLevels: {},
    autoSendToIde: false, lanOllamaUrl: "", lanOllamaModel: "", selfHostedUrl: "", selfHostedModel: "",
  };
  // Runs at each page load, also after the reload. The settings must already be in localStorage by
  // then, since JSON.parse throws on undefined. The spread keeps providers that are there and adds
  // the four.
  await page.addInitScript(([added, council]) => {
    const settings = JSON.parse(localStorage["vyra_bot_settings_v1"]);
    localStorage["vyra_bot_settings_v1"] = JSON.stringify({ ...settings, providers: { ...settings.providers, ...added } });
    localStorage["daravor_council_prefs_v1"] = council;
  }, [Object.fromEntries(Object.keys(seats).map((id) => [id, provider])), JSON.stringify(prefs)] as const);
  let speak = () => {};
  // A promise runs its function at once, so speak is the real resolver from here on.
  const silence = new Promise<void>((resolve) => (speak = resolve));
  model
    .say(`Here it is.\n<vyra_plan title="New checkout">${plan}</vyra_plan>`)
    .say(review("WARNINGS", 70, finding("medium", "Payment", "A retry charges the customer twice")), { to: "Role Lens: System architecture" })
    .say(review("CRITICAL", 30, finding("critical", "Payment", "The customer is charged twice after a retry")), { to: "Role Lens: Security" })
    .say("Out of order", { to: "Role Lens: Scale", status: 500 })
    .say("{}", { to: "Role Lens: User experience", thinksUntil: silence });

  await studio.open(page);
  await send(page, "Make a plan for the new checkout");
  await messages(page).getByRole("button", { name: /^Review/ }).click();
  const reviewers = messages(page).getByRole("list", { name: "Reviewers" });
  // Only a finished seat ends in a digit and "s", its time taken. Two of the four do.
  await expect(reviewers.getByRole("listitem").filter({ hasText: /\ds$/ })).toHaveCount(2);
  await expect(reviewers).toContainText(/DeepSeek\s*error.*OpenRouter\s*Auditing/);
  // The failed seat and the silent one are left out of both numbers.
  await expect(messages(page)).toContainText("2 of 2 reviewers");

  model.say("Yes, I'm here.");
  await send(page, "Are you there?");
  await expect(messages(page)).toContainText("Yes, I'm here.");
  await expect(reviewers).toContainText("Auditing");

  await page.getByRole("button", { name: "Stop Plan Review Council" }).click();
  // The silent reply is still held back here, so only Stop can have ended this seat, and within a
  // second.
  await expect(reviewers).toContainText(/OpenRouter\s*cancelled/, { timeout: 1000 });
  // The late answer arrives after the stop and must not turn "cancelled" into a result, not even
  // after the reload.
  speak();
  await page.reload();
  await expect(composer(page)).toBeVisible();
  await expect(reviewers).toContainText(/OpenRouter\s*cancelled/);
  await expect(messages(page)).toContainText("A retry charges the customer twice");

  model.say("Both are in the plan now.");
  await send(page, "Work them in");
  await expect(messages(page)).toContainText("Both are in the plan now.");
  // Finding and plan text have to travel together, or the model couldn't work one into the other.
  expect(lastRequest(model)).toContain("A retry charges the customer twice");
  expect(lastRequest(model)).toContain("Send a receipt");
});
