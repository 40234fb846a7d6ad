/*
 * Starts the exported page: reads the payload embedded in the document as JSON, waits for the
 * font, then renders the page from it.
 */
import '../renderer/read-without-eval.ts';
import { loadFont } from '../renderer/kit/load-font.ts';
import './viewer.css';
import { createRoot } from 'react-dom/client';
import { HTML_EXPORT_PAYLOAD_ID, type HtmlExportPayload } from '../shared/html-export.ts';
import { ExportPage } from './export-page.tsx';

/**
 * Without the element the text 'null' is parsed, so the check below skips rendering.
 */
const payload: HtmlExportPayload | null = JSON.parse(
  document.getElementById(HTML_EXPORT_PAYLOAD_ID)?.textContent ?? 'null',
);
const root = document.getElementById('root');
if (payload && root) {
  await loadFont();
  createRoot(root).render(<ExportPage payload={payload} />);
}
