/** The name under which a project's notes lie in its folder, as many tools for code know them. */
export const NOTES_FILE = 'AGENTS.md'
