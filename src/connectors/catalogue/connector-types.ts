/** The tabs of the hub, in their order. The first three are choices over all others. */
export const hubCategories = [
  { id: "all", label: "All" },
  { id: "connected", label: "Connected" },
  { id: "flagship", label: "Flagship" },
  { id: "field_service_crm", label: "Field & CRM" },
  { id: "google_cloud", label: "Google & Cloud" },
  { id: "accounting_payments", label: "Finance" },
  { id: "telecom_social_weather", label: "Voice & Social" },
  { id: "ecommerce_tcg", label: "Commerce" },
  { id: "marketing_leadgen", label: "Marketing" },
  { id: "devtools_databases", label: "DevTools" },
  { id: "storage_productivity", label: "Productivity" },
] as const;
export type HubTabId = (typeof hubCategories)[number]["id"];
export type HubCategory = Exclude<HubTabId, "all" | "connected" | "flagship">;

/** What the agent may do with a service. */
export interface ConnectorScope {
  id: string;
  defaultEnabled: boolean;
  /** Only the owner does this: it is always off for the agent. */
  lockedHumanApproval: boolean;
}

/** An outside app or service that the owner can connect. */
export interface AppConnector {
  id: string;
  /** Its key is kept as that of an official service. */
  officialProviderId?: string | undefined;
  name: string;
  category: string;
  icon: string;
  tier: "zero_config" | "flagship" | "universal_bridge" | "custom_generated";
  shortDescription: string;
  authType: "zero_config" | "api_key";
  secretLabel: string;
  placeholder: string;
  /** What a key does for an app on whose website the agent works. Without this, it needs none. */
  keyUse?: string | undefined;
  docsUrl: string;
  /** Where the owner signs in. */
  oauthPortalUrl?: string | undefined;
  defaultTools: readonly string[];
  scopes: readonly ConnectorScope[];
}

/** A service whose calls the studio knows. */
export interface OfficialApiProvider {
  id: string;
  name: string;
  category: "business_crm" | "ecommerce_tcg" | "developer_cloud" | "productivity";
  icon: string;
  /** Anybody may use it without a key. */
  zeroConfigPublic: boolean;
  description: string;
  secretLabel: string;
  placeholder: string;
  docsUrl: string;
}

export interface UniversalBridgeFamily {
  category: HubCategory;
  icon: string;
  /** Id, name and description. */
  entries: readonly (readonly [string, string, string])[];
}

interface ConnectorAgentTool {
  toolName: string;
  description: string;
  parametersSchema: Readonly<Record<string, string>>;
}

export interface ConnectorHubEntry extends AppConnector {
  grokSubtitle: string;
  agentTools: readonly ConnectorAgentTool[];
}
