import { mergeConfig, type Plugin } from "vite";
import studio from "../vite.config.ts";

/** The studio as it is built, but for what tests couldn't reach or ask: the agent itself, and services of the maker and of others. */
const openForTests: Plugin = {
  name: "open-for-tests",
  enforce: "pre",
  transform(code, id) {
    if (id.endsWith("/docked-browser-agent.ts")) return `${code}\nglobalThis.browserAgent = dockedBrowserAgent;`;
    if (id.endsWith("/platform/ports.ts")) return `${code}\nglobalThis.webAiFollowUp = webAiFollowUp;`;
    if (id.endsWith("/web-ai-providers.ts")) return `${code}\nwebAiProviders.chatgpt.hosts.push("ask.test");\nwebAiProviders.chatgpt.home = "http://ask.test/";`;
    if (!id.endsWith("/brand-config.ts")) return null;
    return code.replace("import.meta.env.VITE_CLOUD_GATEWAY_URL", "globalThis.cloudGateway").replace("import.meta.env.VITE_DOWNLOAD_SITE_URL", "globalThis.downloadSite");
  },
};

export default mergeConfig(studio, { plugins: [openForTests], build: { outDir: "dist/for-tests/page" } });
