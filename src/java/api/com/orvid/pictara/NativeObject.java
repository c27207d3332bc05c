package com.orvid.pictara;

/** Stands for an object of the program, which lives at least as long. */
public abstract class NativeObject {
  private static final int COUNTED_AT_ONCE = 64;
  private static final int BYTES_OF_A_PEER = 256;

  /**
   * Garbage that stands for the memory of the peers. The collector sees only small objects, and would otherwise come so
   * late that far more dead ones have gathered than it can move, which then keep their peers for very long.
   */
  private static byte[] ballast;

  /** The handle of that object; 0 for none. Native code alone changes it. */
  private int m_native;

  protected NativeObject(int peer) {
    m_native = peer;
    // New handles count up in their low bits.
    if (peer != 0 && peer % COUNTED_AT_ONCE == 0) ballast = new byte[COUNTED_AT_ONCE * BYTES_OF_A_PEER];
  }

  /** Lets go of the object of the program, as the garbage collector does in the end. This one fails from then on. */
  public void finalizeNative() {}

  @Override
  @SuppressWarnings({"deprecation", "removal"})
  protected final void finalize() {
    if (m_native != 0) finalizeNative();
  }
}
