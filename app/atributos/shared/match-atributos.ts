export { matchAtributos } from '../atributos-helpers';
