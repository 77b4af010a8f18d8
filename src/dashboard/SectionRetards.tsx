import { BoutonNote, Note } from '../kit/Note';
import { Nom, Num } from '../kit/Num';
import { Echeance, Jours, LigneMontant, ListeCourte, Puce, SectionTableau } from './blocs';
import type { EtatRetards } from './chargement';
import { joursEntiers, MAX_FACTURES_EN_RETARD, type RetardLigne } from './donnees';
import { LIBELLES } from './libelles';

interface SectionRetardsProps {
  titre: string;
  vide: string;
  lignes: RetardLigne[];
  note?: string;
}

export function SectionRetards({ titre, vide, lignes, note }: SectionRetardsProps) {
  return (
    <SectionTableau titre={titre} icone="horloge">
      {note && <p className="tableau__note">{note}</p>}
      <ListeCourte vide={vide} lignes={lignes.map((ligne) => <LigneRetard key={ligne.id} {...ligne} />)} />
    </SectionTableau>
  );
}

function LigneRetard({ number, clientName, amount, dueDate, daysOverdue }: RetardLigne) {
  const jours = joursEntiers(daysOverdue);
  const detail = (
    <>
      {number && <Num>{number}</Num>}
      {number && ' · '}
      <Echeance date={dueDate} />
    </>
  );
  const puce = jours > 0 && (
    <Puce ton="retard">
      <Jours nombre={jours} />
    </Puce>
  );
  return <LigneMontant nom={<Nom>{clientName}</Nom>} montant={amount} detail={detail} puce={puce} />;
}

/** Invoices outside any slip are read by themselves, and may fail by themselves. */
export function FacturesEnRetard({ retards, onReessayer }: { retards: EtatRetards; onReessayer: () => void }) {
  const titre = LIBELLES.sections.overdueInvoices;
  switch (retards.etat) {
    case 'chargement':
      return (
        <SectionTableau titre={titre} icone="horloge">
          <p className="tableau__vide" role="status">
            Chargement des factures en retard…
          </p>
        </SectionTableau>
      );
    case 'erreur':
      return (
        <SectionTableau titre={titre} icone="horloge">
          <Note
            ton="error"
            className="tableau__echec"
            texte={`Les factures en retard n’ont pas pu être lues : ${retards.message}.`}
            bouton={<BoutonNote action={onReessayer}>Réessayer</BoutonNote>}
          />
        </SectionTableau>
      );
    case 'ok': {
      const { length } = retards.retards;
      const note = length >= MAX_FACTURES_EN_RETARD ? 'Les 50 plus anciennes seulement.' : undefined;
      return length > 0 && <SectionRetards titre={titre} vide="" lignes={retards.retards} note={note} />;
    }
  }
}
