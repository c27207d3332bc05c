package com.orvid.pictara;

/** Stands for an object of the program, which lives at least as long. */
public abstract class NativeObject {
  /** The handle of that object; 0 for none. Native code alone changes it. */
  private int m_native;

  protected NativeObject(int peer) {
    m_native = peer;
  }

  /** Lets go of the object of the program, as the garbage collector does in the end. This one fails from then on. */
  public void finalizeNative() {}

  @Override
  @SuppressWarnings({"deprecation", "removal"})
  protected final void finalize() {
    if (m_native != 0) finalizeNative();
  }
}
