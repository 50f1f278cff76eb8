/*
 * Offers `drawPuzzle` as the work of a child task.
 */
import { serveTasks } from '../childTask'
import { drawPuzzle } from './puzzle'

serveTasks(drawPuzzle)
