export { matchAtributos } from '../reglas/atributos';
