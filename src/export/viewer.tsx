import '../renderer/read-without-eval.ts';
import './viewer.css';
import { createRoot } from 'react-dom/client';
import { HTML_EXPORT_PAYLOAD_ID, type HtmlExportPayload } from '../shared/html-export.ts';
import { ExportPage } from './export-page.tsx';

const payload: HtmlExportPayload | null = JSON.parse(
  document.getElementById(HTML_EXPORT_PAYLOAD_ID)?.textContent ?? 'null',
);
const root = document.getElementById('root');
if (payload && root) {
  // What is drawn into a chart keeps the font that was there.
  await document.fonts.load('1em Onest', 'Aя₽');
  createRoot(root).render(<ExportPage payload={payload} />);
}
