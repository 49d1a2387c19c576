import { act, findAgent, test } from "./agent-door.ts";
import { callHost } from "./call-host.ts";
import { expect } from "./studio.ts";

test("the agent watches videos to their end and knows what they say, or that it doesn't", async ({ page, studio }) => {
  await studio.open(page);
  const agent = await findAgent(page);
  const watch = async (url: string) => {
    await act(agent, { tool: "navigate", url });
    return act(agent, { tool: "watch_video" });
  };
  const words = "Warm the pot first.\nThen pour the water on the leaves.\nWait three minutes.\n";
  // The film is in a frame of another site.
  const watched = await watch("http://lessons.test/embedded");
  expect(watched).toContain("Watched the video to its end (0:06) at 2 times its speed");
  expect(watched).toContain(words);
  expect(await act(agent, { tool: "watch_video" })).toContain("watched this video in this chat already");
  expect(await watch("http://lessons.test/drawn")).toContain(words);
  // Beside the page at work, which comes back to the front.
  const work = "http://lessons.test/settings";
  await act(agent, { tool: "navigate", url: work });
  for (const url of ["http://lessons.test/drawn", "http://lessons.test/embedded"]) {
    expect(await act(agent, { tool: "watch_video", url, again: true })).toMatch(/Watched the video to its end[^]*CURRENT URL: http:\/\/lessons\.test\/settings/);
  }
  expect(await agent.evaluate(({ tabs }) => tabs.filter(({ title }) => title.includes("Standby")).length)).toBe(1);
  expect(await watch("http://lessons.test/silent")).toContain("neither captions nor a transcript");
  await callHost(page, "speechModelDownload", "whisper");
  expect(await watch("http://lessons.test/spoken")).toMatch(/understood of its first minute.*run the checks\./s);
});

test("a key that the page refused is not called saved", async ({ page, studio }) => {
  await studio.open(page);
  const agent = await findAgent(page);
  await agent.evaluate((browserAgent) => browserAgent.setSessionPinnedRequirements([], "Paste the maps API key into http://lessons.test/settings"));
  await act(agent, { tool: "navigate", url: "http://lessons.test/settings" });
  const finish = () => act(agent, { tool: "finish_task", summary: "The maps API key is saved in the settings." });
  expect(await finish()).toContain("none was typed into a page");
  await act(agent, { tool: "type", target: "Maps API key", text: "AIzaShort" });
  await act(agent, { tool: "click", target: "Save" });
  expect(await finish()).toContain("Could not save the key: it is too short");
  await act(agent, { tool: "type", target: "Maps API key", text: "AIzaLongEnoughForThis" });
  await act(agent, { tool: "click", target: "Save" });
  expect(await finish()).toContain("[✅ ACTIVE_TASK.md COMPLETED]");
});
