/** The system that the application runs on; none for a page outside its windows. */
export const hostPlatform = () => window.veskbot?.platform
