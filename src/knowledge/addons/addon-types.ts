/** Something that a call takes. */
export interface AddonField {
  name: string;
  place: "path" | "query" | "body";
  /** What the service's document says of it. */
  about?: string;
  /** A time, which the service wants in seconds since 1970. */
  isInSeconds?: boolean;
}

/** A call that a service's interface offers. */
export interface AddonEndpoint {
  id: string;
  method: "GET" | "POST" | "PUT" | "PATCH" | "DELETE";
  baseUrl: string;
  /** With {name} where a value belongs. */
  pathTemplate: string;
  authHeaderMode: string;
  authHeaderName?: string;
  /** Such as the version of the interface. */
  headers?: Record<string, string>;
  bodySchema?: unknown;
  /** Fields of the answer that hold secrets. */
  responseSecretPaths?: string[];
  mutating: boolean;
  description?: string;
  /** What the service's document says of it beyond that. */
  about?: string;
  /** As that document names them. */
  fields?: AddonField[];
  /** Such as any field of the owner's own. */
  takesOthers?: boolean;
}

export type OtherCall = Pick<AddonEndpoint, "method" | "pathTemplate" | "about">;

/** An outside service and its interface. The names are those under which it is stored and exchanged. */
export interface AddonSchema {
  addon_id: string;
  name: string;
  category: string;
  /** "" for a service of several. */
  domain: string;
  aliases: string[];
  auth_mode: string;
  oauth_portal_url: string;
  grok_subtitle: string;
  description: string;
  agent_tools_json: (string | { toolName?: string; name?: string; description?: string })[];
  /** One with endpoints can be called. */
  endpointsJson: AddonEndpoint[];
  /** What else its document describes: the agent can't make these calls, but some others take them along. */
  otherCalls?: OtherCall[];
  item_kind: "addon";
}
