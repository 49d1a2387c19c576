import { act, findAgent, test } from "./agent-door.ts";
import { expect } from "./studio.ts";

test("the agent reads and uses rows, other sites' frames and home-made parts, and sees no secret", async ({ page, studio }) => {
  await studio.open(page);
  const agent = await findAgent(page);
  const opened = await act(agent, { tool: "navigate", url: "http://reader.test/" });
  expect(opened).toContain("Bob Stone | 200 $ | Edit");
  expect(opened).not.toMatch(/correct horse|481516|Never seen|-> help@/);
  const edit = /(#\d+) button "Edit" at "Bob Stone/.exec(opened)?.[1];
  expect(await act(agent, { tool: "click", target: edit })).toContain("Edited Bob Stone");

  await act(agent, { tool: "type", target: "Voucher", text: "V-1" });
  expect(await act(agent, { tool: "click", target: "Pay with Voucher" })).toContain("Paid by V-1");
  expect(await act(agent, { tool: "select", target: "Country", text: "Country 199" })).toContain('list "Country" = "Country 199"');
  expect(await act(agent, { tool: "select", target: "Colour", text: "Green" })).toContain('combobox "Colour" = "Green"');
  expect(await act(agent, { tool: "click", target: "Break the seal" })).toContain("Seal broken");
  expect(await act(agent, { tool: "click", target: "Name it" })).toContain("Call it what?");
  expect(await act(agent, { tool: "type", text: "Bea" })).toContain("Named Bea");
  expect(await act(agent, { tool: "click", target: "dit" })).toContain('There is no "dit"');
  expect(await act(agent, { tool: "click", target: "Underneath" })).toContain('covered by "On top"');
  expect(await act(agent, { tool: "scroll", direction: "bottom" })).toContain("Entry 39");

  // The picture is taken with dots in place of the password, which then stands there again.
  const [before, hasPicture, after] = await agent.evaluate(async (browserAgent) => {
    const look = () => browserAgent.execScriptInPage("getComputedStyle(document.getElementById('password')).webkitTextSecurity");
    const view = browserAgent.getActiveWebview();
    let during: unknown;
    if (view) {
      const capture = view.capturePage.bind(view);
      view.capturePage = async () => {
        during = await look();
        return capture();
      };
    }
    const isTaken = await browserAgent.captureSetOfMarkScreenshotForVision();
    return [during, isTaken && browserAgent.takePendingPicture()?.startsWith("data:image/jpeg"), await look()];
  });
  expect([before, hasPicture, after]).toEqual(["disc", true, "none"]);

  const live = await act(agent, { tool: "navigate", url: "http://reader.test/live" });
  const follow = /(#\d+) button "Follow" at "Bob/.exec(live)?.[1];
  expect(await act(agent, { tool: "click", target: follow })).toContain("Followed Bob");
});
