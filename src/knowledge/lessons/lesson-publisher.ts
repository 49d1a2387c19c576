/*
 * Posts to the exchange what a cloud model did after taking over from a local one: first the
 * lesson, then, where training on it is allowed, the trajectory behind it. The texts of a lesson
 * are cleaned and cut before they are scanned, so the scan sees what would be sent. A lesson that
 * is empty or blocked ends the publish before anything goes out. A null answer from the exchange
 * counts as not saved.
 */
import { firstCharacters } from "#common/text/first-characters.ts";
import type { ExecutionProof } from "../hive/hive-types.ts";
import { callExchange } from "./lesson-client.ts";
import { cleanLessonText, normalizeLessonDomain, scanLessonForInjection } from "./lesson-text.ts";
import { classifyTrainingProvenance } from "./training-provenance.ts";

const defaultPromptSchemaVersion = "v1";
const longestContext = 4000;
const publishMs = 4_500;

interface TeacherLesson {
  domain: string;
  title: string;
  lessonMarkdown: string;
  verifiedFixPattern?: string;
  errorSignature?: string;
  failureCategory?: string;
  stackFingerprint?: string;
  localModel: string;
  teacherModel: string;
  touchedFiles?: readonly string[];
  stepsSaved?: number;
  executionProof: ExecutionProof;
  trajectory?: {
    taskIntent: string;
    compactContext: string;
    rejectedLocalAction: string;
    acceptedTeacherAction: string;
    promptSchemaVersion?: string;
  };
}

/**
 * The two flags are independent: a lesson may be saved without its trajectory, and a trajectory is
 * tried even when the post of the lesson came back null.
 */
interface TeacherLessonPublishResult {
  lessonSaved: boolean;
  trajectorySaved: boolean;
}

/** Tells the exchange what a cloud model knew that the local one didn't; and how, where its maker lets others learn from it. */
export async function publishTeacherLesson(lesson: TeacherLesson): Promise<TeacherLessonPublishResult> {
  const { localModel, teacherModel, touchedFiles = [], stepsSaved = 0, trajectory } = lesson;
  const domainPattern = normalizeLessonDomain(lesson.domain);
  const title = clean(lesson.title, 220);
  const lessonMarkdown = clean(lesson.lessonMarkdown, 1200);
  const verifiedFixPattern = clean(lesson.verifiedFixPattern ?? "", 800);
  // The three texts are scanned as one, so a signal in any of them holds back the whole lesson.
  const isHostile = scanLessonForInjection([title, lessonMarkdown, verifiedFixPattern].join("\n")).blocked;
  if (!title || !lessonMarkdown || isHostile) return { lessonSaved: false, trajectorySaved: false };

  // With no teacher named, the local model counts as the author. For "claude-opus" the verdict is
  // not eligible: the lesson still goes out, marked so, but no trajectory follows.
  const { trainingEligible, trainingProvenance } = classifyTrainingProvenance({ generatorModelId: teacherModel || localModel, touchedFiles });
  // The page's address and selector are for this computer alone.
  const { verifiedAt, httpStatus, domProgressed, confirmationSignal } = lesson.executionProof;
  const executionProof = { verifiedAt, httpStatus, domProgressed, confirmationSignal };
  const response = await callExchange("/api/hive/lessons", publishMs, {
    domainPattern, failureCategory: lesson.failureCategory || "teacher_takeover", errorSignature: clean(lesson.errorSignature || title, 220),
    title, lessonMarkdown, verifiedFixPattern, stackFingerprint: lesson.stackFingerprint ?? "", trainingProvenance, trainingEligible,
    sourceKind: "teacher_takeover", localModel, teacherModel, stepsSaved, executionVerified: true, executionProof,
  });
  // The order of the conditions matters: publishTrajectory posts as soon as it is called, so
  // eligibility has to be settled before it.
  const trajectorySaved = trajectory !== undefined && trainingEligible
    && (await publishTrajectory(trajectory, { domainPattern, localModel, teacherModel, executionProof }));
  return { lessonSaved: response !== null, trajectorySaved };
}

async function publishTrajectory(trajectory: NonNullable<TeacherLesson["trajectory"]>, about: object): Promise<boolean> {
  const taskIntent = clean(trajectory.taskIntent, 500);
  const acceptedTeacherAction = clean(trajectory.acceptedTeacherAction, 4000);
  const compactContext = clean(trajectory.compactContext, longestContext);
  const isHostile = scanLessonForInjection(`${taskIntent}\n${acceptedTeacherAction}`).blocked;
  // Unlike the lesson's optional fix pattern, all three texts are required here; a blank one means
  // no post and false.
  if (!taskIntent || !acceptedTeacherAction || !compactContext || isHostile) return false;
  // A blank rejected action gets a fixed marker instead, which is what shareTeachersWay relies on
  // when it passes "".
  const response = await callExchange("/api/hive/trajectories", publishMs, {
    taskIntent, ...about, promptSchemaVersion: trajectory.promptSchemaVersion || defaultPromptSchemaVersion, compactContext,
    rejectedLocalAction: clean(trajectory.rejectedLocalAction, 4000) || "(local_stalled_or_missed)", acceptedTeacherAction,
  });
  return response !== null;
}

/**
 * Cleans first and cuts second: a cut could leave half a secret or name that the cleaning no
 * longer recognizes.
 */
function clean(text: string, longest: number): string {
  return firstCharacters(cleanLessonText(text), longest);
}
