/** Who is signed in. */
export interface Session {
  isLoggedIn(): boolean
}
