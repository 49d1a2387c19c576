import type { FreeRequests } from "./free/free-requests.ts";
import type { OwnersCookies } from "./free/owners-cookies.ts";
import type { UsualOnOpening } from "./free/usual-on-opening.ts";
import type { PageOpenings } from "./page-openings.ts";
import type { PageOrigins } from "./page-origins.ts";
import type { DrivenPage } from "./page-requests.ts";
import type { RequestNews } from "./request-news.ts";

/** What is known of a page and its requests, for whoever judges some of them. */
export interface PageParts {
  page: DrivenPage;
  /** The page's, or its opener's where it shows nothing yet. */
  addressOf(): string;
  news: RequestNews;
  free: FreeRequests;
  origins: PageOrigins;
  openings: PageOpenings;
  usual: UsualOnOpening;
  cookies: OwnersCookies;
}
