/** How the keys of all stored answers about chats begin. Those of other activities begin with their component. */
export const CHAT_CACHE_ROOT = 'AddonModChat:';
