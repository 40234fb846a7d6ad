import { Component, type ErrorInfo, type ReactNode } from 'react';
import { reportRendererError } from './renderer-logging.ts';

/** Once something below it has failed to draw, only a reload of the page brings the interface back. */
export class ErrorBoundary extends Component<{ children: ReactNode }, { failed: boolean }> {
  override state = { failed: false };

  static getDerivedStateFromError() {
    return { failed: true };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    reportRendererError(error, { source: 'react', componentStack });
  }

  override render() {
    if (!this.state.failed) return this.props.children;
    return (
      <p role="alert" className="flex h-full items-center justify-center p-8 text-center text-balance">
        Что-то сломалось в интерфейсе. Перезапустите приложение — запись об ошибке уже сохранена в логах.
      </p>
    );
  }
}
