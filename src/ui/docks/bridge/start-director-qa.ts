/*
 * Starts a test run by sending the chat a prepared prompt with the address of the app. Both entry
 * points note the chat, settle the settings, wait for the address and hand everything to start.
 * That one opens the screen tab and sends the message without awaiting it, so they are done when
 * the message is on its way, not when the test is.
 */
import { dockedBrowserAgent as agent } from "#agent/browser/core/docked-browser-agent.ts";
import { findTestServer } from "#agent/director/test-server.ts";
import { getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import { sendWindowEvent } from "#platform/windows/window-events.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";
import { loadSettings, updateSettings } from "#settings/settings-store.ts";
import { sendChatMessage } from "#turn/send-chat-message.ts";

/**
 * Keyed by directorQaMode, and functions because the address is known only when a run starts.
 * Tools and files are named in plain text, so the compiler doesn't notice when one of them is
 * renamed.
 */
const milestoneTests = {
  e2e_functional: (url: string) => `First sync the active project and 3 SSOT plans (MASTER_PLAN.md, Architectural Plan, Truth Plan) from Zerudoravoz using ask_zerudoravoz_project, then call generate_qa_test_plan (scope: "milestone") to build QA_TEST_PLAN.md and execute EVERY interactive E2E workflow test case on ${url} (real clicks, [VYRA-QA] synthetic records, HTTP 2xx, hard-reload DB persistence, and cleanup), logging each result with record_qa_test_result and finalizing QA_EXECUTION_REPORT.md via finalize_qa_execution_report.`,
  smoke: (url: string) => `First sync the active project and implementation/master plan from Zerudoravoz using ask_zerudoravoz_project, then navigate to ${url} on the Virtual Screen, run a Smoke Guard health check across the main routes, and send structured bug reports to Zerudoravoz using send_bug_report if you find any errors or broken pages.`,
};
/**
 * Stands apart from the modes because no setting chooses it. It asks for the scope "full_suite"
 * where the milestone test asks for "milestone".
 */
const wholeAppTest = (url: string) => `Run Full Functional E2E Regression QA (Mode 2) on ${url}: first call ask_zerudoravoz_project to sync the 3 SSOT plans (MASTER_PLAN.md, Architectural Plan, Truth Plan), then call generate_qa_test_plan with scope "full_suite" to write QA_TEST_PLAN.md, execute EVERY interactive test case (creating [VYRA-QA] test clients/jobs/records on localhost only, verifying HTTP 2xx + hard-reload DB persistence + cleanup), log every case via record_qa_test_result, dispatch send_bug_report for any failures, and finalize QA_EXECUTION_REPORT.md via finalize_qa_execution_report.`;

/** As thoroughly as the owner has chosen in the settings. */
export async function testMilestone(): Promise<void> {
  // Taken before the first await: read later, it could be the chat that the owner has turned to
  // meanwhile.
  const sessionId = getCurrentChatSessionId();
  if (!loadSettings().directorQaEnabled) await updateSettings((settings) => ({ ...settings, directorQaEnabled: true }));
  // The mode is read before the address is awaited, so a change of the settings while the server
  // starts doesn't alter this run.
  start(milestoneTests[loadSettings().directorQaMode](await addressOfApp(sessionId)), "Run Director QA on the current milestone", sessionId);
}

export async function testWholeApp(): Promise<void> {
  const sessionId = getCurrentChatSessionId();
  // This outlasts the run: a later testMilestone takes the functional test too, until another mode
  // is chosen.
  await updateSettings((settings) => ({ ...settings, directorQaEnabled: true, directorQaMode: "e2e_functional" }));
  start(wholeAppTest(await addressOfApp(sessionId)), "Run Director QA on the whole app", sessionId);
}

/** The owner may have turned to another company while the server started. */
function start(prompt: string, ownersWords: string, sessionId: string): void {
  // The short words serve both as the owner's words and as the label, since the prompt itself is
  // written for the model.
  sendWindowEvent("daravor-open-right-dock", { tab: "screen" });
  void sendChatMessage(prompt, undefined, { sessionId, hiddenSystemTrigger: true, ownersWords, isAboutWholeProject: true, compactDisplayLabel: ownersWords });
}

/** Its server is started for that: at the usual address, another project's app may run. */
async function addressOfApp(sessionId: string): Promise<string> {
  const { url } = await findTestServer(agent, sessionId, projectOnScreen()?.path);
  // Without a url, these words take its place in the prompt, so the sentence still reads on and
  // sends the model to the tool for the address.
  return url || "the address that manage_qa_dev_server names (the app's own server doesn't run yet, and no other server is the app's)";
}
