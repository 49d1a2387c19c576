// @vitest-environment happy-dom
import { beforeEach, expect, it } from "vitest";
import { currentTask } from "#agent/task/take-task-facts.ts";
import { setTaskAtWork } from "#conversation/limits/task-facts.ts";
import { getActiveScopeLock, setActiveScopeLock } from "#conversation/limits/url-scope-lock.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import type { ChatSession } from "#conversation/session/chat-types.ts";
import { getTurnSessionId } from "#conversation/session/session-prompts.ts";
import { createDockedBrowserAgent } from "../core/docked-browser-agent.ts";
import { noteKeyStep } from "./key-form-receipts.ts";
import { extractCanonicalVideoKey } from "./video-key.ts";

/**
 * Replaced before each test, so no test sees what another has left in an agent.
 */
let agent = createDockedBrowserAgent();
/**
 * The border that stands when a test begins. It is compared by value, so a case that leaves it
 * alone expects an equal object.
 */
const lock = { enabled: true, label: "shop.test/*", allowedHosts: ["shop.test"], allowedPathPrefixes: [], allowCompanionVideoRoutes: false, pinnedReturnUrl: "", sourceReason: "" };

// The storage is emptied before the agent is made. The border lives outside the agent, so a new
// agent alone would not bring it back: it has to be set anew.
beforeEach(() => {
  localStorage.clear();
  agent = createDockedBrowserAgent();
  agent.currentUrl = "https://shop.test/tea";
  setActiveScopeLock(lock);
});

// Only the first prompt lifts the border. The second names another host but rules it out, the
// third is a mere "go on" despite its double space and marks, and the last names a host behind a
// batch prefix.
it.each([
  ["You can leave this site now", null],
  // It may be one to keep away from: what he means, his reading tells.
  ["Find a cheaper one, lowes.com is out of the question", lock],
  ["keep  going!!", lock],
  ["[Autopilot batch continuation] open lowes.com", lock],
])("the prompt %j leaves the border %j", (prompt, left) => {
  // The requirements are taken over in all four cases, whatever becomes of the border.
  agent.setSessionPinnedRequirements(["Only green tea"], prompt);
  expect(getActiveScopeLock()).toEqual(left);
  expect(agent.activeSessionPinnedRequirements).toEqual(["Only green tea"]);
});

// The first three answers say nothing of their own, so the goal alone is the request. The fourth
// does, and stands on a line before the goal.
it.each([
  ["yes please", "Post the offer as ana@tea.test"],
  ["Done, I'm signed in", "Post the offer as ana@tea.test"],
  ["continue", "Post the offer as ana@tea.test"],
  ["The green one", "The green one\nPost the offer as ana@tea.test"],
])("after the answer %j the request is still %j", (answer, request) => {
  const goal = "Post the offer as ana@tea.test";
  agent.setSessionPinnedRequirements([], answer, goal);
  expect(agent.lastUserPromptText).toBe(request);
  // The same answer comes in a second time by the other method. It must not be put before the goal
  // twice: "The green one" still stands there once.
  agent.recordUserPromptUrls(answer, goal);
  expect(agent.lastUserPromptText).toBe(request);
  expect(getActiveScopeLock()).toEqual(lock);
});

it("draws the border around the page that the owner had before him, and lifts it when he is elsewhere", () => {
  setActiveScopeLock(null);
  agent.setSessionPinnedRequirements([], "Stay on this page: find green tea");
  agent.currentUrl = "https://shop.test/cart/1";
  agent.recordUserPromptUrls("Stay on this page: find green tea");
  expect(getActiveScopeLock()).toMatchObject({ label: "shop.test/tea/*" });
  // On another host, a prompt that does not ask to stay lifts the border.
  agent.currentUrl = "https://bank.test/";
  agent.setSessionPinnedRequirements([], "Read me this page");
  expect(getActiveScopeLock()).toBeNull();

  // A conversation gets a border without being asked for one. It spans all of /messages/, not just
  // thread 12, and a question that has nothing to do with it lifts it again.
  agent.currentUrl = "https://www.facebook.com/messages/t/12";
  agent.setSessionPinnedRequirements([], "Answer Ana");
  expect(getActiveScopeLock()).toMatchObject({ label: "facebook.com/messages/*" });
  agent.setSessionPinnedRequirements([], "What is the weather in Rome?");
  expect(getActiveScopeLock()).toBeNull();
});

// No border is left here, but the goal still asks to stay. The new one spans the whole host
// without path prefixes, although the agent stands at /cart.
it("draws the border again when the task goes on after a reload", () => {
  setActiveScopeLock(null);
  setTaskAtWork({ ...currentTask(), sessionId: "reloaded" });
  agent.currentUrl = "https://shop.test/cart";
  agent.setSessionPinnedRequirements([], "continue", "Stay on this page: find green tea");
  const border = { label: "shop.test/*", allowedPathPrefixes: [] };
  expect(getActiveScopeLock()).toMatchObject(border);
  // Another chat has no border. Back in the first one, the border returns even though "Order two
  // of them" says nothing about staying.
  for (const [sessionId, prompt, lock] of [["elsewhere", "Find a plumber", null], ["reloaded", "Order two of them", expect.objectContaining(border)]] as const) {
    setTaskAtWork({ ...currentTask(), sessionId });
    agent.setSessionPinnedRequirements([], prompt);
    expect(getActiveScopeLock()).toEqual(lock);
  }
  // The task at work is shared by all tests of the module; left standing, it would put the
  // following ones into the chat "reloaded".
  setTaskAtWork(null);
});

it("lifts the border with a mere yes, once the agent has asked for that", () => {
  // Makes the given reply the only message of the chat and then sends the owner's prompt, so that
  // the prompt is read as an answer to it.
  const answer = (reply: string, prompt: string) => {
    const messages = [{ id: "reply", role: "assistant", content: reply, timestamp: 1 }];
    chatStore.updateSessions(() => [{ id: getTurnSessionId(), updatedAt: 1, messages } as Partial<ChatSession> as ChatSession]);
    agent.setSessionPinnedRequirements([], prompt, "Order tea");
    return getActiveScopeLock();
  };
  // Both prompts agree to something; what differs is the question before them. This case comes
  // first because the second one removes the border.
  expect(answer("The tea is in the cart. Shall I order it?", "yes")).toEqual(lock);
  expect(answer("The bank is elsewhere. May I leave this site?", "Yes, go ahead")).toBeNull();
  chatStore.updateSessions(() => []);
});

it("keeps a border to the chat in which it was drawn", () => {
  // Gives the label of the border after a turn in the given chat, or undefined where there is
  // none.
  const ask = (sessionId: string, prompt: string) => {
    setTaskAtWork({ ...currentTask(), sessionId });
    agent.setSessionPinnedRequirements([], prompt);
    return getActiveScopeLock()?.label;
  };
  setActiveScopeLock(null);
  expect(ask("tea", "Stay on this site: find green tea")).toBe("shop.test/*");
  expect(ask("home", "Find a plumber")).toBeUndefined();
  expect(ask("tea", "continue")).toBe("shop.test/*");
  // A coding program's task lifts it.
  setActiveScopeLock(null);
  // The border was lifted from outside while "tea" was at work. A turn in another chat and the
  // return to "tea" must not bring it back.
  ask("home", "Find a plumber");
  expect(ask("tea", "continue")).toBeUndefined();
  setTaskAtWork(null);
});

it.each([
  ["https://www.facebook.com/reel/123?x=1", "reel:123"],
  ["https://l.facebook.com/l.php?u=https%3A%2F%2Fwww.facebook.com%2Freel%2F123%2F&h=x", "reel:123"],
  ["https://www.facebook.com/share/R/a-b_1/", "share_r:a-b_1"],
  ["https://www.facebook.com/watch/?ref=x&v=77", "video:77"],
  ["https://www.youtube.com/watch?v=9bZkp7q19f0&t=3", "yt:9bZkp7q19f0"],
  ["https://youtu.be/dQw4w9WgXcQ", "yt:dQw4w9WgXcQ"],
  ["https://www.tiktok.com/@ana/video/55?lang=en", "tiktok:55"],
  ["https://www.site.test/watch/tea/", "https://site.test/watch/tea"],
  ["blob:https://site.test/watch", ""],
  ["https://site.test/tea", ""],
])("%s is the video %j", (url, key) => expect(extractCanonicalVideoKey(url)).toBe(key));

it("remembers watched videos beside those of other windows, but no home pages", () => {
  // The type does not name `length`; it is here to show that further fields survive the loading.
  const detail = { url: "https://youtu.be/aaaaaa", notesSaved: true, length: 7 };
  // One good entry per list stands among bad ones: a blob, a bare home page and a number as keys,
  // a menu's name with a space before it as label, and details that point to a home page or are no
  // object.
  localStorage["daravor_watched_videos_v1"] = JSON.stringify({
    keys: ["yt:aaaaaa", "blob:x", "https://m.facebook.com/?ref=x", 7], labels: ["Tea", " Facebook Menu"],
    details: [["yt:aaaaaa", detail], ["x", { url: "https://facebook.com" }], ["y", 3]],
  });
  agent.loadPersistedWatchedVideos();
  expect([...agent.watchedVideoKeys, ...agent.watchedVideoLabels]).toEqual(["yt:aaaaaa", "Tea"]);
  expect([...agent.watchedVideoDetails]).toEqual([["yt:aaaaaa", detail]]);

  // This agent is not told to load the stored videos before it saves its own. The first video must
  // survive that, so saving has to add to the store and not replace it.
  const otherWindow = createDockedBrowserAgent();
  otherWindow.rememberWatchedVideo({ url: "https://youtu.be/bbbbbb", title: "Coffee" });
  const afterRestart = createDockedBrowserAgent();
  afterRestart.loadPersistedWatchedVideos();
  expect([...afterRestart.watchedVideoDetails.keys()]).toEqual(["yt:aaaaaa", "yt:bbbbbb"]);
});

it("lets a task end on a key that was entered and saved, and begins the next one afresh", () => {
  agent.setSessionPinnedRequirements([], "Save the API key in the settings");
  agent.recordSessionObservedText("Settings");
  const isDone = () => agent.validateFinishTaskClaim("The API key is saved.").allowed;
  // A save before any key was typed leaves no receipt: further down, "Save changes" is the only
  // one. The plain words typed into "Name" do not count as a key either.
  noteKeyStep(agent, { tool: "click" }, "Save");
  noteKeyStep(agent, { tool: "type", text: "Tea shop in town" }, "Name");
  expect(isDone()).toBe(false);
  noteKeyStep(agent, { tool: "type", text: "3f1c9d7e5b" }, "API key");
  // The order within the array matters. The first claim is refused for want of a saving and uses
  // up the hold, so the second claim, with nothing done in between, is let through.
  expect([isDone(), agent.taskMemory.keySilentSaveHoldUsed, isDone()]).toEqual([false, true, true]);
  noteKeyStep(agent, { tool: "click" }, "Save changes");
  expect(agent.taskMemory.keyFormSaveReceipts).toMatchObject([{ label: "Save changes", url: "https://shop.test/tea" }]);

  agent.resetTaskLoopGuards();
  agent.recordSessionObservedText("Settings");
  // The new task has no key entered, so its refusal is a plain one that leaves the hold unused.
  // The request survives the reset because it is a field of the agent, not of the task's record.
  expect([isDone(), agent.taskMemory.keySilentSaveHoldUsed, agent.lastUserPromptText]).toEqual([false, false, "Save the API key in the settings"]);
});

// Each turn resumes its chat before the reset, so the reset for "news" replaces that chat's record
// and leaves the one of "shop" as it was.
it("goes on with a chat's own task after another chat had a turn", () => {
  agent.resumeTaskOf("shop");
  agent.resetTaskLoopGuards();
  agent.recordSessionVisitedUrl("https://shop.test/tea");
  agent.resumeTaskOf("news");
  agent.resetTaskLoopGuards();
  agent.recordSessionVisitedUrl("https://news.test/");
  agent.resumeTaskOf("shop");
  expect([...agent.taskMemory.sessionVisitedUrls]).toEqual(["https://shop.test/tea"]);
});
