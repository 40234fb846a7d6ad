import { Component, type ErrorInfo, type ReactNode } from 'react';
import { reportRendererError } from './renderer-logging.ts';

interface ErrorBoundaryProps {
  readonly children: ReactNode;
  /** In the place of a part without which the rest can be used. */
  readonly fallback?: ReactNode;
  /** Called when the person comes back to the window after the failure. */
  readonly onReturn?: () => void;
}

/** Once something below it has failed to draw, it stays away until its key or the page is new. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, { failed: boolean }> {
  override state = { failed: false };

  static getDerivedStateFromError() {
    return { failed: true };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    reportRendererError(error, { source: 'react', componentStack });
    if (this.props.onReturn) window.addEventListener('focus', this.props.onReturn);
  }

  override componentWillUnmount() {
    if (this.props.onReturn) window.removeEventListener('focus', this.props.onReturn);
  }

  override render() {
    const { children, fallback } = this.props;
    if (!this.state.failed) return children;
    if (fallback !== undefined) return fallback;
    return (
      <p role="alert" className="flex h-full items-center justify-center p-8 text-center text-balance">
        Что-то сломалось в интерфейсе. Перезапустите приложение — запись об ошибке уже сохранена в логах.
      </p>
    );
  }
}
