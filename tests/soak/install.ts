import { installerPlateforme, type Plateforme } from '../../src/link/plateforme';

/** Handed in by whoever starts the application, before any other of its modules runs. */
declare const plateformeDuTest: Plateforme;
installerPlateforme(plateformeDuTest);
