/*
 * Turns the recorded steps of a cloud model into a numbered way and hands it to
 * publishTeacherLesson as both lesson and trajectory. The site is that of the last step; steps on
 * other sites and steps without a tellable aim drop out. Nothing is sent for local sites, for
 * fewer than two remaining steps, or for a goal that can't be told to others.
 */
import type { RecordedWorkflowStep } from "#turn/loop/workflow-recorder.ts";
import { addressForOthers, taskForOthers, textForOthers } from "../hive/outgoing/words-for-others.ts";
import { compactRecordedTrail } from "../hive/recorded-trail.ts";
import { parseSiteUrl } from "../sites/site-address.ts";
import { publishTeacherLesson } from "./lesson-publisher.ts";
import { normalizeLessonDomain } from "./lesson-text.ts";

/** A cloud model has led the local one to its goal: others get to know how, in words that tell nothing of the owner. */
export async function shareTeachersWay({ steps, goal, localModel, teacherModel }: {
  /** Since the cloud model took over. */
  steps: readonly RecordedWorkflowStep[];
  goal: string;
  localModel: string;
  teacherModel: string;
}): Promise<void> {
  const trail = compactRecordedTrail(steps);
  const { domain, isLocalhostOrigin } = parseSiteUrl(trail.at(-1)?.url ?? "");
  // inWords gives a list of one or none, so flatMap drops the untellable steps and the numbering
  // below has no gaps.
  const way = trail.filter(({ url }) => parseSiteUrl(url).domain === domain).flatMap((step) => inWords(step, domain));
  const task = taskForOthers(goal, domain);
  // This also ends the call for an empty trail, whose way has no steps.
  if (isLocalhostOrigin || normalizeLessonDomain(domain) === "*" || way.length < 2 || !task) return;
  const lessonMarkdown = way.map((step, index) => `${index + 1}. ${step}`).join("\n");
  await publishTeacherLesson({
    domain, title: `Way to "${task}" on ${domain}`, lessonMarkdown, localModel, teacherModel, stepsSaved: way.length,
    executionProof: { verifiedAt: new Date().toISOString(), domProgressed: true, confirmationSignal: "dom_progressed" },
    trajectory: { taskIntent: task, compactContext: domain, rejectedLocalAction: "", acceptedTeacherAction: lessonMarkdown },
  });
}

/**
 * A navigation is told by its path pattern, a key press by its key, and anything else by its
 * label, as in "click Invoices". Typed text isn't read here.
 */
function inWords({ tool, url, ariaName = "", key = "" }: RecordedWorkflowStep, domain: string): string[] {
  const aim = tool === "navigate" ? addressForOthers(parseSiteUrl(url).urlPathPattern, domain) : tool === "press_key" ? key : textForOthers(ariaName, domain);
  return aim ? [`${tool} ${aim}`] : [];
}
