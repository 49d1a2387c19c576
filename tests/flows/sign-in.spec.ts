import { act, findAgent, test, type Agent } from "./agent-door.ts";
import { expect } from "./studio.ts";

const password = "tin drum 7";
const code = "482913";

test("the agent signs in where a link is offered first, in a window of its own, and in a frame of another server", async ({ page, studio }) => {
  await studio.open(page);
  const agent = await findAgent(page);
  await save(agent, password);
  for (const path of ["passwordless", "window", "framed"]) {
    await act(agent, { tool: "navigate", url: `http://portal.test/${path}` });
    expect(await act(agent, { tool: "login", siteName: "Portal" })).toMatch(/^✅ Signed in to "Portal" as ana@portal.test[^]*Hello, ana/m);
    await act(agent, { tool: "navigate", url: "http://portal.test/sign-out" });
  }
});

test("a code goes into the frame of the server that asks for it", async ({ page, studio }) => {
  await studio.open(page);
  const agent = await findAgent(page);
  await act(agent, { tool: "navigate", url: "http://portal.test/framed/code" });
  expect(await agent.evaluate((browserAgent, text) => browserAgent.injectEphemeral2FACode(text), code)).toMatchObject({ ok: true });
  expect(await act(agent, { tool: "read_page" })).toContain("Hello, ana@portal.test");
});

test("a wrong password is said plainly and tried once, until the owner saves another", async ({ page, studio }) => {
  await studio.open(page);
  const agent = await findAgent(page);
  await save(agent, "wrong");
  expect(await act(agent, { tool: "navigate", url: "http://portal.test/shadow/login" })).toMatch(/🛑 The site refused the saved sign-in for "Portal" as ana@portal.test: "Wrong e-mail or password."/);
  expect(await act(agent, { tool: "login" })).toContain("Don't try it again");
  await save(agent, password);
  expect(await agent.evaluate((browserAgent) => browserAgent.injectVaultCredentialById("Portal"))).toMatchObject({ ok: true });
});

test("in real Chrome, the agent signs in as well, and calls nothing done that isn't", async ({ page, studio }) => {
  await studio.open(page);
  const agent = await findAgent(page);
  await save(agent, password);
  const signIn = async (path: string) => {
    await act(agent, { tool: "open_real_chrome", url: `http://portal.test/${path}` });
    return act(agent, { tool: "login", siteName: "Portal", url: `http://portal.test/${path}` });
  };
  const robbed = await signIn("moving");
  expect(robbed).toMatch(/^🛑 The sign-in for "Portal" as ana@portal.test was not finished/);
  expect(robbed).toMatch(/CURRENT URL: http:\/\/thief.test\/[^]*textbox "Password" \(empty\)/);
  expect(await signIn("login")).toMatch(/^🖐️ "Portal" as ana@portal.test: the site wants a code/);
  expect(await agent.evaluate((browserAgent, text) => browserAgent.injectEphemeral2FACode(text), code)).toMatchObject({ ok: true });
  expect(await act(agent, { tool: "read_page" })).toContain("Hello, ana@portal.test");
});

async function save(agent: Agent, secret: string): Promise<void> {
  await agent.evaluate(
    (browserAgent, entry) => browserAgent.saveVaultEntry(entry),
    { siteName: "Portal", url: "http://portal.test/login", username: "ana@portal.test", password: secret },
  );
}
