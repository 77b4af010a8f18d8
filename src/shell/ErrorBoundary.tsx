import { Component, type ReactNode } from 'react';
import { useLocation } from 'react-router';
import { Button } from '../kit/Button';
import { Icon } from '../kit/icons';

/** Guards the whole interface: a failure while drawing shows the error screen instead of an empty page. */
export function ErrorBoundary({ children }: { children: ReactNode }) {
  return <Boundary path={useLocation().pathname}>{children}</Boundary>;
}

interface BoundaryProps {
  path: string;
  children: ReactNode;
}

interface BoundaryState {
  path: string;
  failed: boolean;
}

class Boundary extends Component<BoundaryProps, BoundaryState> {
  override state: BoundaryState = { path: this.props.path, failed: false };

  static getDerivedStateFromError(): Partial<BoundaryState> {
    return { failed: true };
  }

  /** Going back leads out of a page that always fails. */
  static getDerivedStateFromProps({ path }: BoundaryProps, state: BoundaryState): BoundaryState | null {
    return path === state.path ? null : { path, failed: false };
  }

  override render() {
    if (!this.state.failed) return this.props.children;
    return <ErrorScreen onRetry={() => this.setState({ failed: false })} />;
  }
}

function ErrorScreen({ onRetry }: { onRetry: () => void }) {
  return (
    <div className="overlay overlay--error">
      <section className="card shell-error" role="alert">
        <span className="tile tile--danger">
          <Icon name="error" size={24} />
        </span>
        <h1 className="shell-error__title">Une erreur est survenue</h1>
        <p className="is-soft">L'application a rencontré un problème inattendu.</p>
        <Button look="main" onClick={onRetry}>
          Réessayer
        </Button>
        <Button onClick={() => location.reload()}>Recharger l'application</Button>
      </section>
    </div>
  );
}
