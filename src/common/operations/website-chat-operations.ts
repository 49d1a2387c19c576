import { z } from "zod";
import type { ArgumentSchemas } from "./operation-types.ts";

const answerSchema = z.object({
  id: z.string(),
  /** Null where there is none. */
  reply: z.string().nullable(),
});

/** What a visitor of the owner's website wants to know. He is a stranger. */
export interface WebsiteQuestion {
  id: string;
  /** Whom the website has answer; "" where it names nobody. */
  botId: string;
  message: string;
}

export interface AnsweredWebsiteQuestion {
  at: number;
  /** Where he asked, as his browser says. */
  pageUrl: string;
  question: string;
  /** "" where he got none. */
  answer: string;
}

export interface WebsiteChatOperations {
  /** This window answers visitors, until it closes or says that it doesn't any more. Without one, nobody does. */
  websiteChatServe(request: { isServing: boolean }): Promise<void>;
  websiteChatAnswer(answer: z.infer<typeof answerSchema>): Promise<void>;
  /** Newest first. */
  websiteChatList(): Promise<AnsweredWebsiteQuestion[]>;
  websiteChatForget(): Promise<void>;
}

export interface WebsiteChatEvents {
  /** To the window that answers. */
  onWebsiteQuestion: WebsiteQuestion;
}

export const websiteChatArguments: ArgumentSchemas<WebsiteChatOperations> = {
  websiteChatServe: z.tuple([z.object({ isServing: z.boolean() })]),
  websiteChatAnswer: z.tuple([answerSchema]),
  websiteChatList: z.tuple([]),
  websiteChatForget: z.tuple([]),
};
