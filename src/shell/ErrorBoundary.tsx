import { Component, type ReactNode } from 'react';
import { useLocation } from 'react-router';
import { toucher } from '../kit/gestes';
import { Icone } from '../kit/icones';

/** Guards the whole interface: a failure while drawing shows the error screen instead of an empty page. */
export function ErrorBoundary({ children }: { children: ReactNode }) {
  return <Garde chemin={useLocation().pathname}>{children}</Garde>;
}

interface GardeProps {
  chemin: string;
  children: ReactNode;
}

interface GardeEtat {
  chemin: string;
  echec: boolean;
}

class Garde extends Component<GardeProps, GardeEtat> {
  override state: GardeEtat = { chemin: this.props.chemin, echec: false };

  static getDerivedStateFromError(): Partial<GardeEtat> {
    return { echec: true };
  }

  /** Going back leads out of a page that always fails. */
  static getDerivedStateFromProps({ chemin }: GardeProps, etat: GardeEtat): GardeEtat | null {
    return chemin === etat.chemin ? null : { chemin, echec: false };
  }

  override render() {
    if (!this.state.echec) return this.props.children;
    return <EcranErreur onReessayer={() => this.setState({ echec: false })} />;
  }
}

function EcranErreur({ onReessayer }: { onReessayer: () => void }) {
  return (
    <div className="overlay overlay--error">
      <section className="card shell-error" role="alert">
        <span className="tile tile--danger">
          <Icone role="erreur" taille={24} />
        </span>
        <h1 className="shell-error__title">Une erreur est survenue</h1>
        <p className="is-soft">L'application a rencontré un problème inattendu.</p>
        <button
          type="button"
          className="button button--main tap"
          onClick={(e) => {
            toucher(e);
            onReessayer();
          }}
        >
          <span>Réessayer</span>
        </button>
        <button type="button" className="button tap" onClick={() => location.reload()}>
          <span>Recharger l'application</span>
        </button>
      </section>
    </div>
  );
}
