/**
 * Something that changes while a view lives. An extension reads it at the moment it acts, so that a
 * new value needs no new view. React's refs are holders.
 */
export interface Holder<Value> {
  readonly current: Value;
}
