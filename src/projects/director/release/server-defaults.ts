import { z } from "zod";
import { siteNamed } from "#common/net/address.ts";
import { clientCompanyDomain } from "#common/services/business-sites.ts";
import { entriesOf } from "#common/stored/entries.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";

const serverDefaultsSchema = z.object({
  /** Of a project that names none. */
  fallbackTestServerUrl: z.string(),
  /** Projects with this word in their name share the next two. */
  namedProjectWord: z.string(),
  namedProjectTestServerUrl: z.string(),
  namedProjectLiveServerUrl: z.string(),
  /** No test on this computer reaches these. */
  alwaysBlockedProductionHosts: entriesOf(z.string()),
});
export type DirectorServerDefaults = z.infer<typeof serverDefaultsSchema>;

/** Also where the owner has emptied the field: a test has to begin somewhere. */
export const usualTestServerUrl = "http://localhost:3000";
const namedProjectLiveServerUrl = `https://${clientCompanyDomain}`;

/** The servers of projects that don't name their own; the owner changes them in the settings. */
export const directorServerDefaults = storedRecord<DirectorServerDefaults>({
  key: "daravor_director_server_defaults_v1",
  schema: serverDefaultsSchema,
  initial: {
    fallbackTestServerUrl: usualTestServerUrl,
    namedProjectWord: "lindbrook",
    namedProjectTestServerUrl: "http://localhost:3020",
    namedProjectLiveServerUrl,
    alwaysBlockedProductionHosts: [siteNamed(namedProjectLiveServerUrl)],
  },
});
