/** Where the remote services that answer chats are reached, all over HTTPS. */
export const AI_HOSTS = {
  anthropic: "api.anthropic.com",
  openai: "api.openai.com",
  openRouter: "openrouter.ai",
  groq: "api.groq.com",
  deepSeek: "api.deepseek.com",
  moonshot: "api.moonshot.ai",
  qwen: "dashscope-intl.aliyuncs.com",
  together: "api.together.xyz",
  mistral: "api.mistral.ai",
  huggingFace: "router.huggingface.co",
  fireworks: "api.fireworks.ai",
} as const;
