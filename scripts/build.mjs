/*
 * Puts the packages in place before the client is built.
 */
import { buildClient, installPackages } from './prepare.mjs';

installPackages();
buildClient();
