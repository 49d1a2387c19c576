import { z } from "zod";
import type { ArgumentSchemas } from "./operation-types.ts";

export interface HeadlessFetchResult {
  ok: boolean;
  url?: string;
  title?: string;
  bodyText?: string;
  /** One line per link or field. */
  elements?: string;
  /** The site wants to see a human. */
  isSecurityBlocked?: boolean;
  /** The page is made by its scripts. */
  needsFullBrowser?: boolean;
  error?: string;
}

export interface PageFetchOperations {
  /** Reads a page without showing it. */
  headlessFetchPage(url: string): Promise<HeadlessFetchResult>;
}

export const pageFetchArguments: ArgumentSchemas<PageFetchOperations> = {
  headlessFetchPage: z.tuple([z.string()]),
};
