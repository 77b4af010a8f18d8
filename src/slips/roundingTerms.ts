import { type CompanySettings, readCompany, readHealth, type ServerHealth } from '../kit/reads/reads';
import {
  fixerSeuilPetitsRestes,
  lireReglageArrondi,
  REGLAGE_ARRONDI_PAR_DEFAUT,
  type RoundingSetting,
  reglageArrondiEffectif,
  serveurAccepteArrondi,
  serveurArrondiParPart,
  serveurSoldeEcart,
} from './restesArrondi';

/** Whether and how a small gap is settled as rounding, as far as that was read. */
export interface RoundingTerms {
  reading: 'attente' | 'ok' | 'illisible';
  setting: RoundingSetting;
  /** What the server computer can do; each is null when it does not say. */
  accepts: boolean | null;
  settlesGap: boolean | null;
  settlesOnePart: boolean | null;
}

export const TERMS_TO_READ: RoundingTerms = {
  reading: 'attente',
  setting: REGLAGE_ARRONDI_PAR_DEFAUT,
  accepts: null,
  settlesGap: null,
  settlesOnePart: null,
};

/** Each record is null when it could not be read. */
export const roundingTerms = (company: CompanySettings | null, health: ServerHealth | null): RoundingTerms => ({
  reading: company ? 'ok' : 'illisible',
  setting: company ? reglageArrondiEffectif(lireReglageArrondi(company), health) : REGLAGE_ARRONDI_PAR_DEFAUT,
  accepts: serveurAccepteArrondi(health),
  settlesGap: serveurSoldeEcart(health),
  settlesOnePart: serveurArrondiParPart(health),
});

/** Never fails. The threshold read here is the one that texts name from now on. */
export async function readRoundingTerms(): Promise<RoundingTerms> {
  const [company, health] = await Promise.all([readCompany(), readHealth()]);
  const terms = roundingTerms(company, health);
  if (company) fixerSeuilPetitsRestes(terms.setting);
  return terms;
}
