/*
 * Installs the packages and nothing else, and reports failure by the exit code.
 */
import { installPackages } from './prepare.mjs';

if (!installPackages()) process.exitCode = 1;
