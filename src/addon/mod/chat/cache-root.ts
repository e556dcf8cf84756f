/** The beginning of the cache keys of chats. For other activities, it is the name of their component. */
export const CHAT_CACHE_ROOT = 'AddonModChat:';
