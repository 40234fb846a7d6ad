import { z } from 'zod';

// The page's policy forbids code made from text, which the readers would try first.
z.config({ jitless: true });
