/** For screens that show trips of their own in the manner of the trips list. */
export { parseServicioDetailToPrestacionesList } from '../list/rows';
export { ServiciosListPage } from '../list/servicios-list.page';
