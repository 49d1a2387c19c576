/** Where a chat page keeps what a question needs, as selectors. */
export interface ChatParts {
  composer: string;
  /** Each of the assistant's answers, in their order. */
  answers: string;
  /** What the owner has asked; the first of these that finds anything counts. */
  questions: readonly string[];
  /** The first of these that finds one that can be pressed counts. */
  sendButtons: readonly string[];
  stopButtons: string;
  /** Shown only while the assistant thinks or writes. */
  busySigns?: string;
  /** What a long research tells of its state. */
  research?: string;
}

const usualParts = {
  questions: [
    "user-query", ".user-query-bubble-with-background", ".query-text", "[data-message-author-role='user']",
    "[data-testid*='user-message' i]", ".font-user-message",
  ],
  sendButtons: [
    "button[aria-label*='Send message' i]", "button.send-button", "button[data-testid='send-button']",
    "button[aria-label*='Send prompt' i]", "button[aria-label='Send' i]", "button[type='submit']",
  ],
  stopButtons: "button[aria-label*='Stop' i], [role='button'][aria-label*='Stop' i], button[data-testid*='stop' i], .stop-button",
} satisfies Partial<ChatParts>;

interface WebAiProvider extends Omit<ChatParts, keyof typeof usualParts>, Partial<typeof usualParts> {
  name: string;
  /** A text with one of these words in it means this chat. */
  calledAs?: readonly string[];
  /** A host that begins with a dot stands for its subdomains. */
  hosts: string[];
  /** Opens a new conversation. */
  home: string;
}

const providers = {
  gemini: {
    name: "Gemini",
    hosts: ["gemini.google.com"],
    home: "https://gemini.google.com/app",
    composer: "rich-textarea [contenteditable='true']",
    answers: "model-response message-content",
    research: "deep-research-immersive-panel [role='status'], thinking-panel [role='status']",
  },
  claude: {
    name: "Claude",
    calledAs: ["claude", "anthropic"],
    hosts: ["claude.ai", ".claude.ai"],
    home: "https://claude.ai/new",
    composer: ".ProseMirror[contenteditable='true']",
    answers: ".font-claude-response, .font-claude-message",
    busySigns: "[data-is-streaming='true']",
  },
  chatgpt: {
    name: "ChatGPT",
    calledAs: ["chatgpt", "openai", "open ai", "gpt"],
    hosts: ["chatgpt.com", ".chatgpt.com", "chat.openai.com"],
    home: "https://chatgpt.com/",
    composer: "#prompt-textarea",
    answers: "[data-message-author-role='assistant']",
    busySigns: ".result-thinking, .result-streaming",
  },
  perplexity: {
    name: "Perplexity",
    calledAs: ["perplexity"],
    hosts: ["perplexity.ai", "www.perplexity.ai"],
    home: "https://www.perplexity.ai/",
    composer: "#ask-input",
    answers: "[id^='markdown-content']",
  },
  aistudio: {
    name: "AI Studio",
    calledAs: ["aistudio"],
    hosts: ["aistudio.google.com"],
    home: "https://aistudio.google.com/prompts/new_chat",
    composer: "ms-prompt-input-wrapper textarea, ms-autosize-textarea textarea",
    answers: "ms-chat-turn [data-turn-role='Model'] .turn-content",
  },
  grok: {
    name: "Grok",
    hosts: ["grok.com", ".grok.com"],
    home: "https://grok.com/",
    composer: "form .ProseMirror[contenteditable='true'], form textarea",
    answers: ".response-content-markdown",
  },
  deepseek: {
    name: "DeepSeek",
    hosts: ["chat.deepseek.com"],
    home: "https://chat.deepseek.com/",
    composer: "#chat-input, textarea",
    answers: ".ds-message > .ds-markdown",
  },
} satisfies Record<string, WebAiProvider>;

export type WebAiProviderId = keyof typeof providers;

/** The AI chats on the web. Their pages change now and then; then this file is all that has to. */
export const webAiProviders: Readonly<Record<WebAiProviderId, WebAiProvider>> = providers;

export function chatPartsOf(provider: WebAiProviderId): ChatParts {
  return { ...usualParts, ...webAiProviders[provider] };
}
