/*
 * Checks which sentences the router keeps for the interface and which it leaves to the model. The
 * context is a fake whose functions write their calls into a list, so a test can compare
 * everything a sentence set off, undo included, in order. Since that fake matches names in its own
 * simple way, the last test calls findNamed directly.
 */
import { expect, test } from "vitest";
import { findNamed } from "./find-named.ts";
import { routeInterfaceCommand, type InterfaceContext, type SwitchResult } from "./interface-router.ts";

function contextWith(done: string[]): InterfaceContext {
  // Only undefined is dropped: "settings" stands alone, while false is kept and gives "swap
  // false".
  const note = (name: string) => (value?: unknown) => void done.push([name, value].filter((part) => part !== undefined).join(" "));
  const switchTo = (kind: string) => (name: string): SwitchResult => {
    // "Sales" is both a bot and a project, "Tea Shop" only a project. So "Switch to sales" shows
    // that bots are asked first, and "switch to Tea Shop" that projects come next.
    if (name.toLowerCase() !== "sales" && !(kind === "project" && /^tea shop$/i.test(name))) return { switched: false };
    done.push(`${kind} ${name}`);
    // Only a bot switch can be undone here, so receipts with and without an undo both occur.
    return { switched: true, name, undo: kind === "bot" ? () => void done.push("back") : undefined };
  };
  // From 52 pixels, one step of 96 makes the 148 expected for "Bigger composer!", and its undo
  // asks for 52 again.
  return {
    isPaneSwapped: false, composerHeight: 52, workspace: "chat", hasLiveButton: true, hasReview: true,
    setPaneSwapped: note("swap"), setComposerHeight: note("height"), switchWorkspace: note("workspace"), openSettings: note("settings"), openProjects: note("projects"),
    popOutBot: (name) => (done.push(`window ${name}`), name === "Sales" ? name : null),
    switchBot: switchTo("bot"), switchProject: switchTo("project"),
  };
}

// The first entry of a list is the call that the sentence makes, the second what its undo does; a
// single entry means that there is no undo.
test.each([
  ["Switch to the Sales bot.", ["bot Sales", "back"]],
  ["talk to sales", ["bot sales", "back"]],
  ["please switch  project to Sales", ["project Sales"]],
  ["Switch to the sales project", ["project sales"]],
  ["Switch to sales", ["bot sales", "back"]],
  ["OK, switch to Tea Shop please", ["project Tea Shop"]],
  ["switch to the tea shop company", ["project tea shop"]],
  ["Pop out the Sales bot", ["window Sales"]],
  ["show the browser", ["workspace browser", "workspace chat"]],
  ["swap panes", ["swap true", "swap false"]],
  ["Bigger composer!", ["height 148", "height 52"]],
  ["Go to the command center", ["workspace command_center", "workspace chat"]],
  ["open settings", ["settings"]],
  ["Open my projects", ["projects"]],
])("%s is for the studio, and can be taken back", (text, expected) => {
  const done: string[] = [];
  const { handled, receipt } = routeInterfaceCommand(text, contextWith(done));
  expect(handled).toBe(true);
  // Runs before the comparison, so that its trace is in the list as well.
  receipt?.undo?.();
  expect(done).toEqual(expected);
  expect(receipt?.canUndo).toBe(expected.length > 1);
});

// Most of these begin like a command, but the patterns cover the whole sentence, so extra words
// rule them out. "talk to me" does fit a pattern and fails because no bot has that name. The last
// one has 68 characters, over the limit of 60.
test.each([
  "open settings for my shop", "open the settings of the router", "show my projects on GitHub", "talk to me", "switch to plan mode", "switch project to something new",
  "bigger", "deploy to live and tell the team", "approve the review of Bob's article", "unlock the vault of my game", "show the browser tests", "", `talk to ${"x".repeat(60)}`,
])("%j is for the model", (text) => {
  const done: string[] = [];
  expect(routeInterfaceCommand(text, contextWith(done))).toEqual({ handled: false });
  // A sentence left to the model must have changed nothing, or it would be acted on twice.
  expect(done).toEqual([]);
});

test("what is sensitive waits for the owner", () => {
  const context = contextWith([]);
  // rawInput keeps the owner's capitals and exclamation mark and loses only the outer spaces.
  expect(routeInterfaceCommand(" Deploy to live! ", context).pendingConfirmation).toMatchObject({ actionId: "sensitive_live_deploy", rawInput: "Deploy to live!" });
  // Where nothing could put the project online, the model gets to know of the wish; and a shop has reviews, too.
  expect(routeInterfaceCommand("Deploy to live", { ...context, hasLiveButton: false })).toEqual({ handled: false });
  // The words fit, but isPossible says no, and no ordinary phrase takes them either.
  expect(routeInterfaceCommand("Approve the review", { ...context, hasReview: false })).toEqual({ handled: false });
  expect(routeInterfaceCommand("unlock the vault", context).pendingConfirmation).toMatchObject({ actionId: "sensitive_vault_unlock" });
  expect(routeInterfaceCommand("Approve the review.", context).pendingConfirmation).toMatchObject({ actionId: "sensitive_approve_review_before_live" });
  expect(routeInterfaceCommand("End leftover processes", context).pendingConfirmation).toMatchObject({ actionId: "sensitive_reap_zombies" });
});

test("a name is for whom it fits best, and for nobody where it may be another word", () => {
  const named = (name: string) => ({ id: name, name });
  const items = [{ ...named("Live Shopping Seller"), isOfficial: true }, named("Tea Shop Berlin"), named("Tea Shop"), named("Maple Café"), named("Joe's Pizza")];
  // Ids equal names here, so the result reads as a list of names; an empty string means that
  // nobody was found.
  const find = (name: string, isSaid?: boolean) => findNamed(items, name, (item) => [item.name], isSaid).map(({ id }) => id).join();
  // When a name is said to be one, a single word of it will do, and accents and apostrophes don't
  // matter. An exact "tea shop" leaves out "Tea Shop Berlin".
  expect([find("tea shop"), find("seller"), find("cafe"), find("joes"), find("maple", false)]).toEqual(["Tea Shop", "Live Shopping Seller", "Maple Café", "Joe's Pizza", "Maple Café"]);
  // Unsaid, only the beginning counts: "tea" fits two, "cafe" none, and "live" begins only an
  // official name, which is left out.
  expect([find("tea", false), find("live", false), find("cafe", false), find("me")]).toEqual(["Tea Shop Berlin,Tea Shop", "", "", ""]);
  // Slips are forgiven only if the name is said to be one and a single item is near: "mapel" finds
  // the café, "staple" is too far off.
  expect([find("mapel"), find("joes piza"), find("maples"), find("staple"), find("mapel", false)]).toEqual(["Maple Café", "Joe's Pizza", "Maple Café", "", ""]);
});
