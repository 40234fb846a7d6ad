/** The skills that the application brings along; no skill of a server takes their place. */
export const SYSTEM_SKILL_NAMES = ['orvanta-documents', 'orvanta-spreadsheets', 'orvanta-presentations'] as const;
