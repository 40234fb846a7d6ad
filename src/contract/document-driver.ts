import { z } from 'zod';

/**
 * How the add-ins of Word, Excel and PowerPoint speak with the program's document hub: JSON-RPC 2.0 over a local socket,
 * each message a line.
 */
export const DRIVER_PROTOCOL = 1;

export const DOCUMENT_PROFILE = 'document';
export const SPREADSHEET_PROFILE = 'spreadsheet';
export const PRESENTATION_PROFILE = 'presentation';
export const DRIVER_PROFILES = [DOCUMENT_PROFILE, SPREADSHEET_PROFILE, PRESENTATION_PROFILE] as const;
export type DriverProfile = (typeof DRIVER_PROFILES)[number];

/** The folder of the program's data, and the file in it, that tell drivers where the hub listens. */
export const HUB_FOLDER_NAME = 'hub';
export const ENDPOINT_FILE_NAME = 'endpoint.json';

export const RPC_INVALID_REQUEST = -32600;
export const RPC_METHOD_NOT_FOUND = -32601;
/** From a driver: it has no document of that key any more. */
export const RPC_INVALID_PARAMS = -32602;
export const RPC_INTERNAL_ERROR = -32603;
export const HELLO_VERSION_MISMATCH = -32001;
export const HELLO_UNSUPPORTED_PROTOCOL = -32002;
export const HELLO_UNSUPPORTED_PROFILE = -32003;
/** From a driver: its application shows a dialog, which `data.title` may name, and does nothing else meanwhile. */
export const RPC_EDITOR_MODAL = -32010;

const MAX_DOCUMENTS = 256;
const MAX_TEXT = 4096;
const MAX_METRICS = 32;
const MAX_METRIC_NAME = 64;
const MAX_CAPABILITIES = 256;

const textSchema = z.string().max(MAX_TEXT);
const namedSchema = textSchema.min(1);

export const documentKeySchema = z.object({ key: namedSchema });

/** An open document as its driver tells of it. */
export const documentSchema = z.object({
  /** The driver's own name for it, as long as it is open. */
  key: namedSchema,
  title: textSchema,
  path: textSchema.nullable(),
  active: z.boolean(),
  metrics: z
    .record(z.string().max(MAX_METRIC_NAME), z.number())
    .refine((metrics) => Object.keys(metrics).length <= MAX_METRICS, `at most ${MAX_METRICS} metrics`)
    .optional(),
});
export type DriverDocument = z.infer<typeof documentSchema>;

export const helloSchema = z.object({
  protocol: z.number(),
  driver: z.object({ type: namedSchema, version: namedSchema }),
  profile: textSchema,
  capabilities: z.array(textSchema).max(MAX_CAPABILITIES),
  pairingToken: textSchema.nullable(),
  documents: z.array(documentSchema).max(MAX_DOCUMENTS),
});
export type Hello = z.infer<typeof helloSchema>;

/** What stays with the person, whatever the agent asks for. */
export const HUB_POLICY = {
  version: 1,
  forbidden: [
    'open',
    'save',
    'save_as',
    'close',
    'create',
    'delete_file',
    'print',
    'track_revisions',
    'accept_revision',
    'reject_revision',
    'accept_all_revisions',
    'reject_all_revisions',
  ],
} as const;
export type HubPolicy = { readonly version: number; readonly forbidden: readonly string[] };

export const openedDocumentSchema = z.object({ documentId: z.string() });

export const helloResultSchema = z.object({
  protocol: z.number(),
  hubVersion: z.string(),
  driverId: z.string(),
  policy: z.object({ version: z.number(), forbidden: z.array(z.string()) }),
  documents: z.array(openedDocumentSchema.extend({ key: z.string() })),
});
export type HelloResult = z.infer<typeof helloResultSchema>;

export const endpointSchema = z.object({
  protocol: z.number(),
  address: z.string(),
  /** The program's version, which a driver's own must equal. */
  hubVersion: z.string(),
});
