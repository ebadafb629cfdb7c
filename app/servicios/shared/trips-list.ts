/** For screens that show trips of their own in the manner of the trips list. */
export { parseServicioDetailToPrestacionesList } from '../lista/filas';
export { ServiciosListPage } from '../lista/servicios-list.page';
