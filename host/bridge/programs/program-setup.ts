/** What the owner enters in the program so that it finds the bridge: a line for the terminal, or a part of a settings file. */
export function programSetup(platform: string, address: string, token: string): string {
  const headers = { Authorization: `Bearer ${token}` };
  const asJson = (settings: object) => JSON.stringify(settings, null, 2);
  switch (platform) {
    case "claude_code":
      return `claude mcp add --transport http daravor ${address} --header "Authorization: Bearer ${token}"`;
    case "codex_cli":
      return `[mcp_servers.daravor]\nurl = "${address}"\nhttp_headers = { "Authorization" = "Bearer ${token}" }`;
    case "vscode":
      return asJson({ servers: { daravor: { type: "http", url: address, headers } } });
    case "windsurf":
      return asJson({ mcpServers: { daravor: { serverUrl: address, headers } } });
    case "daravor":
      return token;
    default:
      return asJson({ mcpServers: { daravor: { url: address, headers } } });
  }
}
