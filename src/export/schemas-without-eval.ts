import { z } from 'zod';

// The page's policy lets no code be made out of text, and browsers report each attempt. Schemas try as they are defined.
z.config({ jitless: true });
