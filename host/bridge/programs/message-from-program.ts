/*
 * Sets the fields of a program's message, with their limits and the descriptions that tell a model
 * how to fill them in. The type at the end is inferred from the same object, so that
 * `ProgramDesk.report` follows each change made here. The desk adds sender, label and project
 * itself, from the caller.
 */
import { z } from "zod";

/**
 * Longer text fails the check; it isn't cut.
 */
const longestContent = 60_000;
const line = z.string().max(500);
/**
 * Not narrowed to full URLs, because `targetRoutes` uses it too and "/checkout" has to pass.
 */
const address = z.string().max(2000);
/**
 * Up to 50 entries of 4000 characters, so 200,000 in all.
 */
const lines = z.array(z.string().max(4000)).max(50);

/** What a program may send. Who it is and how its message stands isn't for it to say. */
export const messageFromProgram = {
  type: z.enum(["fix_ready", "live_deploy_ready", "zerudoravoz_reply", "browser_task", "gear1_browser_op", "project_brief", "chat"]).describe(
    "fix_ready: the work is committed and can be tested. live_deploy_ready: the build is live at `url`. zerudoravoz_reply: an answer to a question. "
      + "browser_task: the studio shall do or check something in its browser. project_brief: what you know of the project, its address and plan. chat: anything else.",
  ),
  title: line.describe("One line."),
  content: z.string().max(longestContent).describe("What was done, found or asked, in Markdown."),
  inReplyToId: line.optional().describe("The id of the task that this answers or goes on with."),
  choices: z.array(line).max(6).optional().describe("For a question to the owner: the answers that he can choose from, yours first."),
  url: address.optional().describe("The page that it is about: of the app while it is being developed, or the live one."),
  milestoneId: line.optional(),
  targetRoutes: z.array(address).max(100).optional().describe('Routes to test, such as "/checkout".'),
  consoleErrors: lines.optional(),
  readOnly: z.boolean().optional().describe("For a browser_task: false lets it change something."),
  intentHint: z.enum([
    "casual_chat", "web_read_only_lookup", "web_account_admin_action", "web_data_harvest", "xray_architecture_recon", "software_director_or_qa",
  ]).optional(),
  replyToBridge: z.boolean().optional().describe("For a browser_task: false when you don't need the outcome."),
  accountEmail: line.optional().describe("For a browser_task: the account to use."),
};
/**
 * `ZodObject` wraps the fields only as a type here: nothing is built at run time.
 */
export type MessageFromProgram = z.infer<z.ZodObject<typeof messageFromProgram>>;
