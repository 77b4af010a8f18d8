import { useCallback, useEffect, useRef, useState } from 'react';
import { derniereLecture } from '../kit/derniereLecture';
import { allowedWarehouseIds, lireEntrepots, type Warehouse } from '../kit/entrepots';
import { useReloadOnReconnect } from '../kit/liaison';
import { useDernier } from '../kit/useDernier';
import { drapeau } from '../kit/valeurs';
import { type Annuler, plateforme } from '../link/plateforme';
import { setWarehouseId } from '../link/session';

/** The warehouses among which a user chooses, by name. `permis` null places no restriction. */
export function entrepotsAuChoix(entrepots: Warehouse[], permis: string[] | null): Warehouse[] {
  return entrepots
    .filter(({ id }) => !permis || permis.includes(String(id)))
    .filter(({ isActive, deletedAt }) => !deletedAt && (isActive == null || drapeau(isActive)))
    .sort((a, b) => String(a.name).localeCompare(String(b.name)));
}

export type LectureChoix =
  { etat: 'lecture' } | { etat: 'echec'; message: string } | { etat: 'lu'; entrepots: Warehouse[] };

/** So that the user sees what was chosen, by him or for him, before the pages take its place. */
const CHOIX_VISIBLE_MS = 320;
const SEUL_VISIBLE_MS = 100;

/** Reads the user's warehouses, chooses the only one by itself, and calls back once one is stored. */
export function useChoixEntrepot(userId: string | undefined, onSelected: () => void) {
  const [lecture, setLecture] = useState<LectureChoix>({ etat: 'lecture' });
  const [choisi, setChoisi] = useState<Warehouse>();
  const [jeton] = useState(derniereLecture);
  const depart = useRef<Annuler>(undefined);
  const continuer = useDernier(onSelected);

  const retenir = useCallback(
    ({ id }: Warehouse, visibleMs: number) => {
      setWarehouseId(String(id));
      depart.current?.();
      depart.current = plateforme.apres(visibleMs, () => continuer.current());
    },
    [continuer],
  );

  const lire = useCallback(async () => {
    const numero = jeton.demarrer();
    setLecture({ etat: 'lecture' });
    const lue = await lireChoix();
    // The screen was left, perhaps by signing out: this answer must not choose for the next user.
    if (!jeton.estLaDerniere(numero)) return;
    setLecture(lue);
    if (lue.etat !== 'lu') return;
    const [premier, ...autres] = lue.entrepots;
    if (premier && autres.length === 0) retenir(premier, SEUL_VISIBLE_MS);
  }, [jeton, retenir]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another user has other warehouses
  useEffect(() => {
    void lire();
    return () => {
      jeton.demarrer();
      depart.current?.();
    };
  }, [userId, lire, jeton]);
  useReloadOnReconnect(lecture.etat === 'echec', lire);

  return {
    lecture,
    lire,
    choisi,
    choisir(entrepot: Warehouse) {
      setChoisi(entrepot);
      retenir(entrepot, CHOIX_VISIBLE_MS);
    },
  };
}

async function lireChoix(): Promise<LectureChoix> {
  try {
    return { etat: 'lu', entrepots: entrepotsAuChoix(await lireEntrepots(), allowedWarehouseIds()) };
  } catch (erreur) {
    return { etat: 'echec', message: (erreur instanceof Error && erreur.message) || 'Erreur de chargement' };
  }
}
