/*
 * Turns the model's testing calls into bug reports, verdicts on fixes and functional test runs
 * with Markdown reports. A run begins with generateTestPlan, which makes its plan the active one.
 * recordTestResult and finalizeReport look that plan up again and fail without one. The plan in
 * memory is the source, and the report file is rendered from it anew after each recorded result.
 * Loosely worded input goes through statusIn, serverToTest and textsIn first, and most answers
 * name the call that should follow.
 */
import { checkThirdPartyPortalGuard } from "#agent/browser/accounts/portal-guard.ts";
import type { DockedBrowserAgent } from "#agent/browser/core/contract.ts";
import { getActiveE2eQaPlan } from "#agent/director/director-fields.ts";
import { emitDirectorVoiceCallout, errorsOfApp, getActiveDirectorQaSession, isAutonomousDirectorModeActive, markDirectorQaTerminalVerdictEmitted } from "#agent/director/director-mode.ts";
import { noteFault } from "#agent/director/found-faults.ts";
import { startOwnersCheck } from "#agent/director/qa/audit-page.ts";
import { findWaitingFix, markBugVerified } from "#agent/director/qa/mark-verified.ts";
import { refreshProjectPlanFromDisk, startFunctionalTests } from "#agent/director/qa/qa-run.ts";
import { reportBug } from "#agent/director/report-bug.ts";
import { findTestServer } from "#agent/director/test-server.ts";
import { ensureThreePlansCheckedBeforeTask, postBridgeMessage } from "#agent/ide-bridge/bridge-methods.ts";
import { hasCodingProgram } from "#agent/ide-bridge/bridge-programs.ts";
import { isLocalServerUrl, withLocalScheme } from "#common/net/local-server.ts";
import type { AppTrial, BuildResult } from "#common/operations/tester-operations.ts";
import { hideSecrets } from "#common/projects/secrets/hidden-secrets.ts";
import { entriesIn } from "#common/text/entries-in.ts";
import { oneLine } from "#common/text/one-line.ts";
import type { directorToolFacts } from "#common/tools/director-tools.ts";
import { noteOutsideWords } from "#conversation/limits/untrusted-data.ts";
import { actionFlag, actionText, type AgentAction } from "#conversation/protocol/agent-action.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { routesNamed } from "#projects/director/qa/app-paths.ts";
import { takeTrial } from "#projects/director/qa/app-trial.ts";
import { renderQaExecutionReportMarkdown, renderQaTestPlanMarkdown, tagLeftBehind } from "#projects/director/qa/e2e-documents.ts";
import { buildE2eQaPlan, type E2eQaPlan, type E2eQaTestCase } from "#projects/director/qa/e2e-plan.ts";
import { guardE2eQaMutationTarget, recordE2eTestResult, scoreE2eQaPlan } from "#projects/director/qa/e2e-results.ts";
import { canonicalizeQaRoute } from "#projects/director/qa/qa-routes.ts";
import { loadSettings } from "#settings/settings-store.ts";
import type { ExtendedTool, HandlersOf } from "./extended-tools.ts";
import { ignoringNothing } from "./ignoring-nothing.ts";
import { asOutsideOutput } from "./outside-output.ts";

/**
 * statusIn recognizes a status by its first four letters, so these must stay different for each
 * entry. `satisfies` rejects a word that isn't a status of a test case.
 */
const statuses = ["passed", "failed", "blocked", "skipped", "pending"] as const satisfies E2eQaTestCase["status"][];

/**
 * Checks that the page belongs to the project, builds the text from the parts that were given and
 * lets reportBug count the strike. Depending on its answer, the loop is stopped or the report
 * announced.
 */
const sendBugReport: ExtendedTool = async (action, { agent, signal }) => {
  const { projectInfo, recentConsoleErrors } = agent;
  const title = actionText(action, "title") || "Bug Discovered During Virtual Screen Testing";
  // The address the model names wins over the page that is open, and that over the project's test
  // server. It may end up empty.
  const url = actionText(action, "url") || agent.currentUrl || projectInfo?.testServerUrl || "";
  const told = actionText(action, "content", "text");
  const portal = checkThirdPartyPortalGuard({
    url, title, content: told, consoleErrors: recentConsoleErrors,
    projectTargetUrl: projectInfo?.targetUrl || projectInfo?.testServerUrl,
    projectLiveUrl: projectInfo?.liveServerUrl,
    directorQaEnabled: loadSettings().directorQaEnabled,
    isCodingOrDirectorTask: isAutonomousDirectorModeActive(agent),
  });
  // Returns before reportBug, so a fault on somebody else's portal costs no strike and ends no
  // session. The snapshot of the page gives the model something to go on with.
  if (portal.blocked) {
    agent.logActivity(action.tool, `Blocked external portal bug_report escalation on ${url}: ${title}`, { url, details: portal.reason, status: "blocked" });
    return { outcome: "refused", text: `${portal.reason}\n\n${await agent.readPageSnapshot()}` };
  }

  const targetMilestone = actionText(action, "targetMilestone");
  const blueprintReference = actionText(action, "blueprintReference");
  const truthPlanDeviation = actionText(action, "truthPlanDeviation");
  const reproductionSteps = textsIn(action, "reproductionSteps");
  // Parts without a value are "" or false and are filtered out, so the report has no empty
  // bullets. The steps are numbered from 1 here, whatever form they came in.
  const content = [
    targetMilestone && `• Target Milestone (Master Plan): ${targetMilestone}`,
    blueprintReference && `• Blueprint Reference (Architectural Plan): ${blueprintReference}`,
    truthPlanDeviation && `• Truth Plan Deviation (Expected vs. Actual): ${truthPlanDeviation}`,
    reproductionSteps.length > 0 && `• Reproduction Steps:${reproductionSteps.map((step, index) => `\n  ${index + 1}. ${step}`).join("")}`,
    told,
  ].filter(Boolean).join("\n");
  // The last chance to stop: from reportBug on, the report is counted.
  signal.throwIfAborted();
  // Taken before the wait for reportBug, so that the verdict below goes to the session in which
  // the fault was found, even if another has begun meanwhile.
  const session = getActiveDirectorQaSession(agent);
  const { strikes, maxStrikes, escalation, isInReport } = await reportBug(agent, { title, content, url, targetMilestone, blueprintReference, truthPlanDeviation, reproductionSteps });
  // At the cap the tool returns before the verdict is marked and before anything is spoken. The
  // answer forbids a further try, as otherwise the model would keep sending the same fault.
  if (escalation) {
    agent.logActivity(action.tool, `🛑 3-Strike Escalation Cap Reached (${strikes}/${maxStrikes}) — Paused Bridge Bounce Loop`, { url, details: escalation, status: "blocked" });
    return {
      outcome: "refused",
      text: `${escalation}\n\n[🛑 3-STRIKE LOOP BREAKER]: Do NOT call send_bug_report or coding_agent_direct_task again on this milestone—call finish_task or ask_user to present this escalation report to the human!`,
    };
  }
  markDirectorQaTerminalVerdictEmitted(agent, session);
  agent.logActivity(action.tool, `Sent SSOT Bug Report to Zerudoravoz (Strike ${strikes}/${maxStrikes}): "${title}"`, { url, details: content });
  // Decides the spoken sentence, the next step and the answer alike: without a program nobody may
  // be told that a fix is on its way.
  const hasProgram = hasCodingProgram(agent);
  const sending = hasProgram ? "Sending a detailed bug report to Zerudoravoz now." : "No coding program is connected to mend it.";
  emitDirectorVoiceCallout(`Heads up: I found an issue during QA on ${url}: ${title}. ${sending}`);
  // Stays "" when neither a file nor an address of the bridge is known, and the brackets in the
  // answer then fall away too.
  const bridge = [agent.bridgeFilePath, agent.tunnelUrl || agent.bridgeLocalUrl].filter(Boolean).join(" & ");
  const next = hasProgram
    ? "Zerudoravoz can now fix this variance against the Master/Architectural/Truth Plans and signal FIX_READY."
    : "No coding program is connected, so nobody mends it now. Tell the owner: he can connect one in the dock's tab “Coding” and give it this as a task.";
  if (!hasProgram) {
    const place = isInReport ? " It stands in DIRECTOR_REPORT.md." : "";
    return { outcome: "done", text: `The bug report "${title}" is written down, and was sent to nobody.${place}\n${content}\n\n${next}` };
  }
  return {
    outcome: "done",
    text: `SSOT Bug Report "${title}" (Bounce Strike ${strikes}/${maxStrikes}) sent to the Zerudoravoz Bridge${isInReport ? " & logged in DIRECTOR_REPORT.md" : ""}${bridge && ` (${bridge})`}:\n${content}\n\n${next}`,
  };
};

/**
 * Passes a verdict on a fix to markBugVerified. A pass counts only within a running check, while a
 * failure is accepted without one.
 */
const markVerified: ExtendedTool = async (action, { agent, signal }) => {
  signal.throwIfAborted();
  const passed = statusIn(action) === "passed";
  // With a fix waiting but no session, a pass would rest on what was seen before the check. So a
  // new check is started and the call refused; the model has to look again and call once more.
  if (passed && !getActiveDirectorQaSession(agent) && findWaitingFix(agent)) {
    // The test was broken off, by a reload or by the owner.
    startOwnersCheck(agent, agent.currentUrl);
    return { outcome: "refused", text: "The check of what was delivered begins only now, and what you have seen before doesn't count: read the pages that it is about again. Then call this tool once more." };
  }
  const { isVerified, text } = await markBugVerified(agent, {
    passed,
    bugId: actionText(action, "bugId"),
    milestoneId: actionText(action, "milestoneId"),
    targetMilestone: actionText(action, "targetMilestone", "title"),
    notes: actionText(action, "content", "text"),
  });
  // A failing verdict that leaves the bug open did what was asked, so it is "done". Only a claimed
  // pass that wasn't accepted is "refused".
  return { outcome: isVerified || !passed ? "done" : "refused", text };
};

/**
 * Finds the app's server, has the studio try the app, builds the plan from the project's documents
 * and the trial, and makes it the active one. Each step needs the one before, and nothing is tried
 * or written until the server is found and the address allowed.
 */
const generateTestPlan: ExtendedTool = async (action, { agent, signal, task }) => {
  // Without a coding program, nobody has told of the project yet. Or the last one was another company's.
  await ensureThreePlansCheckedBeforeTask(agent);
  await refreshProjectPlanFromDisk(agent);
  // Read only after the two calls above, since they may bring the project's details up to date.
  const { projectInfo } = agent;
  const named = actionText(action, "url").trim();
  const server = await findTestServer(agent, task.sessionId);
  signal.throwIfAborted();
  const target = serverToTest(named, server.url);
  // Empty only if the model meant this computer, or named nothing, and the app's server has no
  // address. A foreign address isn't empty and goes on to the guard below.
  if (!target) {
    agent.logActivity(action.tool, "The app's own server doesn't run", { details: server.reason, status: "failed" });
    return { outcome: "failed", text: `❌ Nothing was tested, because the project's own server doesn't run. Other servers of this computer belong to other apps: don't test there. The reason:\n${asOutsideOutput(server.reason, "log of the development server", task)}` };
  }
  // Functional tests create and delete records, so the address has to be allowed before the trial,
  // the plan or any file.
  const { allowed, reason } = guardE2eQaMutationTarget({ targetUrl: target, projectInfo });
  if (!allowed) {
    agent.logActivity(action.tool, reason, { url: target, status: "blocked" });
    return { outcome: "refused", text: `[🛡️ MODE 2 E2E SAFETY GUARD BLOCKED]: ${reason}` };
  }
  // The three files don't depend on each other and are read at once. Where one can't be read, the
  // excerpt already known takes its place.
  const [masterPlanMarkdown, architecturePlanMarkdown, truthPlanMarkdown] = await Promise.all([
    readPlan(agent, projectInfo?.masterPlanFile, projectInfo?.masterPlanExcerpt),
    readPlan(agent, projectInfo?.architecturePlanFile, projectInfo?.architecturePlanExcerpt),
    // Some programs name their history in its place.
    readPlan(agent, projectInfo?.truthPlanFile === "git-log" ? "" : projectInfo?.truthPlanFile, projectInfo?.truthPlanExcerpt),
  ]);
  // The buttons of the bridge's panel ask for it by that scope.
  const isWhole = actionFlag(action, "wholeApp") ?? actionText(action, "scope", "qaScope") === "full_suite";
  // Has to come before the plan is built, because the pages the trial found replace the project's
  // known routes there.
  const { trial, build, failure } = await tryApp(projectInfo?.projectPath, isWhole);
  signal.throwIfAborted();
  const built = buildE2eQaPlan({
    projectInfo: projectInfo && trial ? { ...projectInfo, routes: trial.pages } : projectInfo, masterPlanMarkdown, architecturePlanMarkdown, truthPlanMarkdown,
    activeWorkspacePlanMarkdown: projectInfo?.activePlanSubtreeExcerpt,
    scope: isWhole ? "full_suite" : "milestone",
    targetMilestoneTitle: actionText(action, "targetMilestone", "title") || getActiveDirectorQaSession(agent)?.signalTitle,
    explicitTargetRoutes: routesNamed(textsIn(action, "targetRoutes")),
  });
  // The server that was allowed, and no other that the project may have.
  const plan: E2eQaPlan = { ...built, testServerUrl: new URL(target).origin };
  // Enters the results of the trial and the build into the plan's cases, so some are passed or
  // failed before the model does anything. What it returns lies outside the milestone and is only
  // told to the owner.
  const elsewhere = takeTrial(plan, trial, build);
  // Must run before the next steps: startFunctionalTests replaces the earlier plan, and the new
  // QA_EXECUTION_REPORT.md overwrites the old tag. Afterwards nobody could say which records to
  // look for.
  const leftovers = await recordsLeftBehind(agent, plan);
  await startFunctionalTests(agent, plan);
  noteMachine(plan, "pre");
  const testPlan = renderQaTestPlanMarkdown(plan);
  const results = renderQaExecutionReportMarkdown(plan);
  // Titles and texts here come from the project's files and pages, not from the owner, and the
  // answer below repeats parts of them. They are noted for this session as words from outside.
  noteOutsideWords(task.sessionId, "the project's plans and pages", [testPlan, results, ...elsewhere.map(({ title }) => title)].join("\n"));
  const unwritten = await writeReport(agent, plan, "QA_TEST_PLAN.md", testPlan);
  // Written before the model has tested anything, so that the tag is on the disk even if the
  // studio is closed in the middle of the test.
  await writeReport(agent, plan, "QA_EXECUTION_REPORT.md", results);
  const { testCases, syntheticTag: tag, testServerUrl } = plan;
  agent.logActivity(action.tool, `Synthesized Mode 2 Full E2E QA_TEST_PLAN.md (${testCases.length} test cases, tag [${tag}])`, { url: target, details: testPlan.slice(0, 1500) });
  return [
    `✅ Generated QA_TEST_PLAN.md (${testCases.length} executable E2E test cases | Run ID: ${plan.runId} | Synthetic Tag: [${tag}] | Localhost-Locked: ${testServerUrl})`,
    ...[unwritten, leftovers, failure].filter(Boolean),
    ...(trial ? [`The studio has already used ${trial.pages.length} pages, ${trial.buttons} buttons and ${trial.forms} forms in a copy of the app, where nothing reaches anybody: ${trial.faults.length || "no"} fault(s).`] : []),
    ...(elsewhere.length > 0 ? [`Not part of this milestone, so tell only the owner: ${elsewhere.map(({ title, page }) => `${title} (${page})`).join("; ")}`] : []),
    `Sources: ${plan.sourcePlansUsed.join(", ")}`,
    "",
    ...testCases.map(({ id, module, route, title, syntheticPayload, steps, status, findings = "" }) => {
      const payload = syntheticPayload ? ` | Payload: ${JSON.stringify(syntheticPayload)}` : "";
      // Cases the trial has settled show their result. The findings are left out after a pass, and
      // also when they only repeat the title; steps are listed just for cases that haven't passed.
      const result = status === "pending" ? "" : ` | Already ${status.toUpperCase()}${status === "passed" || findings === title ? "" : `: ${findings}`}`;
      return `• ${id} [${module}] (${route}) — ${title}${payload}${result}${status === "passed" ? "" : `\n  Steps: ${steps.join(" -> ")}`}`;
    }),
    "",
    testCases.every(({ status }) => status !== "pending") ? "All test cases recorded! Call finalize_qa_execution_report now to publish the final report."
      : `${trial ? "For what is still open: execute" : "Execute"} each test case interactively on ${testServerUrl} (including hard page reload to prove DB persistence and deleting [${tag}] synthetic records afterward), and call record_qa_test_result after EACH test case.`,
  ].join("\n");
};

/** All that is there is used once, also without any plan. */
async function tryApp(cwd: string | undefined, isWhole: boolean): Promise<{ trial: AppTrial | null; build: BuildResult | null; failure: string }> {
  // Trial and build run side by side. Without a folder the list is empty, and so both results are
  // null and there is no failure to tell. The build is tried only for the whole app.
  const shell = getShellBridge();
  // asFailure turns a rejected call into an answer with ok: false, so a failing trial can't bring
  // the build down with it, nor the plan.
  const [tried, built] = cwd ? await Promise.all([shell?.qaTryApp?.({ cwd }).catch(asFailure), isWhole ? shell?.qaBuildApp?.({ cwd }).catch(asFailure) : undefined]) : [];
  // A shell without qaTryApp leaves `tried` undefined, which gives no trial but no warning either.
  // The warning is only for a trial that was attempted and failed.
  return {
    trial: tried?.ok ? tried.trial : null,
    build: built?.ok ? built.build : null,
    failure: tried && !tried.ok ? `⚠️ The studio couldn't try the app by itself, so each page, button and form is still to be tried: ${oneLine(tried.error)}` : "",
  };
}

/** By an earlier test of the same app. Since the studio has started anew, only its report knows its tag. */
async function recordsLeftBehind(agent: DockedBrowserAgent, { testServerUrl }: E2eQaPlan): Promise<string> {
  // Gives the warning for the answer, or "" if there is nothing to look for. It has to be asked
  // while the earlier plan is still the active one.
  const earlier = getActiveE2eQaPlan(agent);
  // Its server may have another port today.
  const isOfThisApp = earlier !== null && (earlier.projectPath !== "" || earlier.testServerUrl === testServerUrl);
  // A plan with a folder counts whatever its port is now. One without a folder counts only at the
  // same origin: after a test on localhost:5173, a plan for localhost:3000 gets no warning from
  // it.
  const places = isOfThisApp ? scoreE2eQaPlan(earlier).orphanedCleanupCases : [];
  // The plan in memory is preferred because it also knows the cases. The report is read only when
  // there is none.
  const tag = earlier ? earlier.syntheticTag : tagLeftBehind(await readPlan(agent, "QA_EXECUTION_REPORT.md"));
  // A known plan without orphaned cases means that nothing is left. With only the report, the
  // places are empty too, but the tag alone is enough for a warning, which then names "the app".
  if (!tag || (earlier && places.length === 0)) return "";
  return `⚠️ The last test may have left records behind: look for [${tag}] in ${places.join(", ") || "the app"} and delete them first.`;
}

/**
 * Records one result in the active plan, where the proofs may turn a claimed pass into a failure.
 * The report file is then written anew and the next open case named.
 */
const recordTestResult: ExtendedTool = async (action, { agent, signal }) => {
  const plan = getActiveE2eQaPlan(agent);
  if (!plan) return { outcome: "failed", text: "No active Mode 2 E2E QA test plan in memory. Call generate_qa_test_plan first." };
  signal.throwIfAborted();
  const testCaseId = actionText(action, "testCaseId", "target").trim();
  // Models put the proofs either inside `assertions` or beside it. Both are merged, the outer ones
  // winning; Object() makes a missing `assertions` an empty object.
  const proofs = { ...Object(action["assertions"]), ...action } as AgentAction;
  const flag = (name: string) => actionFlag(proofs, name);
  // Whoever has never opened the app has seen nothing of it work.
  const hasOpenedApp = [...agent.taskMemory.sessionVisitedUrls, agent.currentUrl].some(isLocalServerUrl);
  // The status in the returned case is the one that counts, as it may differ from the claimed one.
  // Everything below uses it and not statusIn.
  const { updatedCase: testCase, downgradedToFailed, downgradeReasons } = recordE2eTestResult(plan, {
    testCaseId,
    status: statusIn(action),
    assertions: {
      uiInteractionOk: hasOpenedApp && flag("uiInteractionOk"), network2xxOk: flag("network2xxOk"), postReloadDbPersisted: flag("postReloadDbPersisted"),
      negativeGuardOk: flag("negativeGuardOk"), cleanupVerified: flag("cleanupVerified"),
      consoleErrorCount: errorsOfApp(agent).length, httpFailureCount: 0,
    },
    findings: actionText(action, "findings", "content", "text"),
    reproductionSteps: textsIn(action, "reproductionSteps"),
  });
  // Returns before the console errors are cleared, so a mistyped id doesn't lose them for the next
  // try. The known ids are listed so that the model can correct itself.
  if (!testCase) return { outcome: "failed", text: `Unknown testCaseId "${testCaseId}". Active cases: ${plan.testCases.map(({ id }) => id).join(", ")}` };
  // The next case must not answer for this one's errors.
  agent.clearConsoleErrors();
  await writeReport(agent, plan, "QA_EXECUTION_REPORT.md", renderQaExecutionReportMarkdown(plan));
  const { id, module, status, findings = "" } = testCase;
  agent.logActivity(action.tool, `${id} (${module}): ${status.toUpperCase()}`, { details: findings });
  // Judged after any downgrade, so a claimed pass without enough proof is announced as a failure
  // as well.
  if (status === "failed") emitDirectorVoiceCallout(`Functional E2E test ${id} failed on ${module}.`);
  // The first open case in the plan's order, which need not be the one after this: cases may be
  // recorded in any order.
  const next = plan.testCases.find((other) => other.status === "pending");
  return [
    `Recorded ${id} (${module}) -> ${status.toUpperCase()}${downgradedToFailed ? ` [AUTO-DOWNGRADED: ${downgradeReasons.join("; ")}]` : ""}.`,
    findings && `Findings: ${findings}`,
    next
      ? `Next pending test case: ${next.id} (${next.module} @ ${next.route}) — ${next.title}`
      : "All test cases recorded! Call finalize_qa_execution_report now to publish the final report.",
  ].filter(Boolean).join("\n");
};

/**
 * Closes the run: stamps the plan, writes the report, hands new failures to the coding program and
 * tells the owner. Open cases don't prevent this, but are counted as untested.
 */
const finalizeReport: ExtendedTool = async (action, { agent, signal }) => {
  const plan = getActiveE2eQaPlan(agent);
  if (!plan) return { outcome: "failed", text: "No active Mode 2 E2E QA plan to finalize. Call generate_qa_test_plan first." };
  signal.throwIfAborted();
  // Set before the report is rendered, because the report is made from the plan as it stands at
  // that moment.
  plan.finalizedAt = plan.updatedAt = new Date().toISOString();
  const { runId, syntheticTag: tag, testServerUrl: url } = plan;
  const report = renderQaExecutionReportMarkdown(plan);
  const { total, passed, failed, blocked, skipped, pending, allPassed, orphanedCleanupCases: orphans } = scoreE2eQaPlan(plan);
  // With 1 skipped and 2 pending of 8 this gives " 3 of 8 were not tested." The space in front
  // lets it follow another sentence directly.
  const untested = skipped + pending > 0 ? ` ${skipped + pending} of ${total} were not tested.` : "";
  const unwritten = await writeReport(agent, plan, "QA_EXECUTION_REPORT.md", report);
  // Records left behind are reported even if no workflow failed.
  if (failed > 0 || orphans.length > 0) {
    // Only failures that weren't sent one by one during the run. The title below still counts all
    // of them, so its number can be higher than the list is long.
    const failures = withoutReported(agent, plan);
    const title = `[E2E_QA_FAILED] ${failed} functional workflow failure(s) (${runId})`;
    // He reads them whatever the model then says.
    for (const testCase of failures) noteFault({ title: inOneLine(testCase), url: URL.parse(testCase.route, url)?.href ?? url, isEscalated: false });
    if (orphans.length > 0) noteFault({ title: `The test may have left records with [${tag}] behind, at ${orphans.join(", ")}`, url, isEscalated: false });
    // One message for everything that is new. If each failure was sent before and nothing was left
    // behind, none is posted, but the verdict below is marked all the same.
    if (failures.length > 0 || orphans.length > 0) await postBridgeMessage(agent, {
      sender: "daravor", type: "bug_report", url, status: "open", consoleErrors: [...agent.recentConsoleErrors],
      title,
      content: [
        `Full Functional E2E QA (${runId}) found ${failed} failure(s) and ${orphans.length} cleanup issue(s):`,
        ...failures.map(({ id, module, route, findings }) => `- [${id}] ${module} (${route}): ${findings || "Failed"}`),
        ...(orphans.length > 0 ? [`- Orphaned [${tag}] test data on: ${orphans.join(", ")}`] : []),
      ].join("\n"),
    });
    markDirectorQaTerminalVerdictEmitted(agent);
  }
  // Speaks of the saved report only if it was written, and of untested cases whenever there are
  // some. The praise is kept for allPassed.
  emitDirectorVoiceCallout(allPassed
    ? `Full functional E2E QA finished cleanly: ${passed} of ${total} workflows passed with database reload persistence and clean test data removal.`
    : `Full functional E2E QA finished: ${passed} passed, ${failed} failed, and ${blocked} blocked.${untested}${unwritten ? "" : " Full findings saved to QA_EXECUTION_REPORT.md."}`, true);
  agent.logActivity(action.tool, `Finalized QA_EXECUTION_REPORT.md (${passed}/${total} passed, ${failed} failed)`, { url, details: report.slice(0, 1800) });
  noteMachine(plan, "post");
  // The failures stand before the report because that is cut after 3200 characters, and what is at
  // its end could be lost.
  return [
    `✅ Finalized QA_EXECUTION_REPORT.md (${passed}/${total} passed, ${failed} failed, ${blocked} blocked, cleanup orphans: ${orphans.length}).`,
    ...(unwritten ? [unwritten] : []), ...describeFailures(plan), "", report.slice(0, 3200),
  ].join("\n");
};

/** What the studio has seen fail is named by its title. */
function inOneLine({ title, findings, isSeenByStudio }: E2eQaTestCase): string {
  // Takes the first line of the findings, as they may run over several. An empty line or missing
  // findings also lead to the title.
  return (!isSeenByStudio && findings?.split("\n")[0]) || title;
}

/** The report has them at its end, and may be long. */
function describeFailures({ testCases }: E2eQaPlan): string[] {
  // Uses the same wording as the faults noted in finalizeReport, so the owner doesn't meet one
  // failure under two names.
  const failures = testCases.filter(({ status }) => status === "failed").map((testCase) => `- ${testCase.route}: ${inOneLine(testCase)}`);
  return failures.length > 0 ? ["What doesn't work. Tell the owner each of these, in his own words:", ...failures] : [];
}

/** A coding program takes each report for a task: what it has got one by one doesn't come again with all the others. */
function withoutReported({ bridgeMessages }: DockedBrowserAgent, { testCases, createdAt }: E2eQaPlan): E2eQaTestCase[] {
  const reported = bridgeMessages
    .filter(({ type, sender, timestamp }) => type === "bug_report" && sender === "daravor" && timestamp >= Date.parse(createdAt))
    .map(({ url = "" }) => canonicalizeQaRoute(url));
  // Each report covers one failure and no more, so a match is taken out of the list. With two
  // failures on /cart and one report for it, the first is left out and the second stays. Cases
  // that didn't fail use up no report.
  return testCases.filter(({ status, route }) => {
    const place = status === "failed" ? reported.indexOf(canonicalizeQaRoute(route)) : -1;
    if (place !== -1) reported.splice(place, 1);
    return status === "failed" && place === -1;
  });
}

/** Not "no errors" */
const failure = /^(?:no(?! (?:bugs?|defects?|errors?|faults?|issues?|problems?)\b)|not|false|un(?:able|expected|successful)|err\w*|broken|crash\w*|defect\w*|bug\w*)\b/;
/** "Works partly", "It doesn't work" */
const shortcoming =
  /❌|(?<!\b(?:no|nothing|without|zero|0) )\b(?:fail\w*|broken|crash\w*|flaky|incomplete|partial\w*|partly|timed? ?out|(?:ca|could|did|does|is|was)n['’]?t|cannot|(?:could|did|does) not)(?!\w)/;
/**
 * Finds "untested", "unchecked" or "not yet run" at the start of the wording. `failure` would
 * match "not" as well, so statusIn has to ask this one first.
 */
const untested = /^(?:un|not (?:yet )?)(?:checked|executed|run|tested)\b/;

/** "fail" is "failed", and "not passed" too. A word that says nothing counts as what `passed` says. */
function statusIn(action: AgentAction): E2eQaTestCase["status"] {
  // The first of these parameters with a text is read. `passed` is among them because models also
  // write words there, such as "no".
  const written = actionText(action, "qaStatus", "status", "passed").toLowerCase();
  // Removes signs and digits in front: "✅ passed" becomes "passed", and "5/5 passed, 0 failed"
  // becomes "passed, 0 failed".
  const named = written.replace(/^[^\p{L}]+/u, "");
  // Four letters are enough for other forms: "Failing" begins with "fail" and so is "failed".
  const known = statuses.find((status) => named.startsWith(status.slice(0, 4)));
  // Tests the full wording and not `named`, from which a leading ❌ is already gone.
  const isFaulty = shortcoming.test(written);
  // A known status stands, except a pass with a shortcoming: "passed partly" goes on to the next
  // line and becomes "failed". "not tested" is no known status but matches `untested`, and so is
  // "skipped".
  if ((known && !(known === "passed" && isFaulty)) || untested.test(named)) return known ?? "skipped";
  // "not passed" fails by its first word, and "done" only if `passed` is false. "maybe" meets none
  // of these and counts as passed; the proofs are weighed later, in recordE2eTestResult.
  return isFaulty || failure.test(named) || actionFlag(action, "passed") === false ? "failed" : "passed";
}

/** Models name it as "localhost:3000" as well, or only a page of it. Whichever port of this computer they mean, only one is the app's. */
function serverToTest(named: string, testServerUrl: string): string {
  // Examples: "/clients" and "localhost:3000" both give the app's own server, which is "" if it
  // doesn't run. "tea.example" comes back as an address of its own, for the guard to judge.
  const address = withLocalScheme(named);
  return !named || named.startsWith("/") || isLocalServerUrl(address) ? testServerUrl : address;
}

/**
 * Accepts whatever form entriesIn can take apart, and drops blank entries and those that aren't
 * texts. A missing parameter gives no steps or routes.
 */
function textsIn(action: AgentAction, parameter: string): string[] {
  return entriesIn(action[parameter]).filter((item): item is string => typeof item === "string" && item.trim() !== "");
}

/** A test may have failed because the computer was at its limit: the guard's trail tells. */
function noteMachine({ runId }: E2eQaPlan, phase: "pre" | "post"): void {
  // Not awaited, and errors are swallowed: a missing snapshot must neither delay nor fail a test.
  // The runId ties the "pre" and "post" snapshots together.
  getShellBridge()?.systemGuardRecordQaSnapshot?.({ runId, phase }).catch(() => {});
}

/** The file as it is now, else what is known of it. */
async function readPlan({ projectInfo, activeProjectPath }: DockedBrowserAgent, file = "", excerpt = ""): Promise<string> {
  const folder = projectInfo?.projectPath || activeProjectPath;
  // Without a file name or folder nothing is read. A failed read gives "", which leads to the
  // excerpt just as a missing file does.
  const text = file && folder ? await getShellBridge()?.projectReadFile?.(folder, file).catch(() => "") : "";
  // The shell reports a missing file as text, which would otherwise be taken for a plan. Text from
  // the disk has its secrets hidden before it can get into a plan, a report or an answer.
  return text && !text.startsWith("File not found:") ? hideSecrets(file, text) : excerpt;
}

/** Gives what went wrong, "" for nothing. */
async function writeReport({ projectInfo, activeProjectPath }: DockedBrowserAgent, plan: E2eQaPlan, relativePath: string, content: string): Promise<string> {
  // The plan's own folder comes first, so its report stays with the project it was made for, even
  // if the agent has since turned to another.
  const projectPath = plan.projectPath || projectInfo?.projectPath || activeProjectPath;
  if (!projectPath) return `⚠️ ${relativePath} was not written: no folder of a project is open.`;
  const written = await getShellBridge()?.projectsWriteFile?.({ projectPath, relativePath, content }).catch(asFailure);
  // `written` is undefined if there is no shell or it can't write files, and the fixed reason is
  // given then. Otherwise the shell's own error is passed on.
  return written?.ok ? "" : `⚠️ ${relativePath} was not written: ${written?.error ?? "the desktop program can't write files"}`;
}

/**
 * Binds each tool name the model can call to its handler. The type ties the table to
 * directorToolFacts, so the names here have to match the ones declared there.
 */
export const directorTools: HandlersOf<typeof directorToolFacts> = {
  send_bug_report: ignoringNothing(sendBugReport),
  mark_bug_verified: ignoringNothing(markVerified),
  generate_qa_test_plan: ignoringNothing(generateTestPlan),
  record_qa_test_result: recordTestResult,
  finalize_qa_execution_report: finalizeReport,
};
