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

  /** Gives back the peer after this object and `first` have died. */
  private final PeerReference reference;

  /** This object, or the one that it belongs to. */
  private final NativeObject first;

  protected NativeObject(int peer) {
    this(peer, null);
  }

  /** An object that belongs to another one dies with it at the earliest, which spares the collector some work. */
  NativeObject(int peer, NativeObject owner) {
    m_native = peer;
    if (owner != null && owner.reference.replace(0, peer)) {
      reference = owner.reference;
      first = owner.first;
    } else {
      reference = new PeerReference(this, peer);
      first = this;
    }
    // New handles count up in their low bits.
    if (peer != 0 && peer % COUNTED_AT_ONCE == 0) {
      ballast = new byte[COUNTED_AT_ONCE * BYTES_OF_A_PEER];
      PeerReference.releaseDead();
    }
  }

  /** Lets go of the object of the program, as the garbage collector does in the end. This one fails from then on. */
  public void finalizeNative() {}

  /** Called by native code. */
  private void setPeer(int peer) {
    reference.replace(m_native, peer);
    m_native = peer;
  }
}
